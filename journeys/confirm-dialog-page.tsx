/** A page that asks before it deletes something; its test says what comes of that. */
import { ThemeProvider } from "@mui/material/styles";
import { useState } from "react";
import { createRoot } from "react-dom/client";
import { ConfirmDialog } from "../ui/shell/confirm-dialog";
import { AppSnackbar, SnackbarProvider } from "../ui/shell/snackbar";
import { createAppTheme } from "../ui/shell/theme/theme";

const theme = createAppTheme();

function Page({ keepsFailure }: { keepsFailure: boolean }) {
  const [isAsking, setAsking] = useState(false);
  const [next, setNext] = useState("");
  Object.assign(globalThis, { ask: () => setAsking(true), leave: () => setAsking(false) });
  return (
    <>
      <button type="button" onClick={() => setAsking(true)}>
        Delete this note
      </button>
      <p>{next}</p>
      {isAsking && (
        <ConfirmDialog
          confirm="Delete"
          confirming="Deleting..."
          run={() => new Promise<object>((answer) => Object.assign(globalThis, { answer }))}
          failure="Unable to delete."
          keepsFailure={keepsFailure}
          onClose={() => setAsking(false)}
          onDone={() => setNext("The list of notes")}
        >
          Are you sure you want to delete <strong>Locker</strong>?
        </ConfirmDialog>
      )}
    </>
  );
}

createRoot(document.body.appendChild(document.createElement("div"))).render(
  <ThemeProvider theme={theme}>
    <SnackbarProvider>
      <Page keepsFailure={location.hash === "#keeps"} />
      <AppSnackbar />
    </SnackbarProvider>
  </ThemeProvider>,
);
