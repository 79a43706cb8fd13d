/**
 * The window's one passing message. Any screen can show one; it lies above all of them, so it stays
 * readable when the screen that sent it has gone.
 */
import Alert from "@mui/material/Alert";
import Portal from "@mui/material/Portal";
import Snackbar from "@mui/material/Snackbar";
import { alpha, type Theme } from "@mui/material/styles";
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
} from "react";

type Severity = "success" | "error" | "warning" | "info";

interface SnackbarState {
  open: boolean;
  message: string;
  severity: Severity;
  /** When it came, by the page's own clock; tells one message from the next. */
  shownAt: number;
}

interface SnackbarContextValue {
  showSnackbar(message: string, severity?: Severity): void;
  closeSnackbar(): void;
  snackbar: SnackbarState;
}

const AUTO_HIDE_MS = 3000;

const SnackbarContext = createContext<SnackbarContextValue | null>(null);

export function useSnackbar(): SnackbarContextValue {
  const value = useContext(SnackbarContext);
  if (!value) throw new Error("useSnackbar must be used within a SnackbarProvider");
  return value;
}

export function SnackbarProvider({ children }: { children: ReactNode }) {
  const [snackbar, setSnackbar] = useState<SnackbarState>({
    open: false,
    message: "",
    severity: "success",
    shownAt: 0,
  });
  const showSnackbar = useCallback((message: string, severity: Severity = "success") => {
    if (message.trim()) {
      setSnackbar({ open: true, message, severity, shownAt: performance.now() });
    }
  }, []);
  // The message stays, so that it can still be read while it fades.
  const closeSnackbar = useCallback(() => setSnackbar((last) => ({ ...last, open: false })), []);
  const value = useMemo(
    () => ({ showSnackbar, closeSnackbar, snackbar }),
    [showSnackbar, closeSnackbar, snackbar],
  );
  return <SnackbarContext.Provider value={value}>{children}</SnackbarContext.Provider>;
}

export function AppSnackbar() {
  const { snackbar, closeSnackbar } = useSnackbar();
  const { open, message, severity, shownAt } = snackbar;
  const place = usePlaceBesideBody();
  return (
    <Portal container={place}>
      <Snackbar
        key={shownAt}
        open={open}
        autoHideDuration={AUTO_HIDE_MS}
        onClose={(event) => {
          // The click that brought a message is none that sends it away.
          const isOlderClick = event instanceof Event && event.timeStamp < shownAt;
          if (!isOlderClick) closeSnackbar();
        }}
        anchorOrigin={{ vertical: "bottom", horizontal: "center" }}
        sx={{ "&&": { left: "50%", right: "auto", bottom: 24, transform: "translateX(-50%)" } }}
      >
        <Alert
          severity={severity}
          variant="filled"
          onClose={closeSnackbar}
          sx={(theme) => ({
            width: "100%",
            maxWidth: 560,
            boxShadow: theme.shadows[4],
            ...look(theme, severity),
          })}
        >
          {message}
        </Alert>
      </Snackbar>
    </Portal>
  );
}

/** An open dialog makes everything else in the body silent for screen readers. */
function usePlaceBesideBody(): HTMLElement {
  const [place] = useState(() => document.createElement("div"));
  useLayoutEffect(() => {
    document.documentElement.append(place);
    return () => place.remove();
  }, [place]);
  return place;
}

function look({ palette }: Theme, severity: Severity) {
  if (severity === "info") {
    return {
      backgroundColor: palette.background.paper,
      color: palette.text.primary,
      border: `1px solid ${alpha(palette.divider, 0.5)}`,
      "& .MuiAlert-icon": { color: palette.text.secondary },
    };
  }
  const fill = palette[severity].dark;
  return {
    backgroundColor: fill,
    color: palette.getContrastText(fill),
    "& .MuiAlert-action .MuiIconButton-root": { opacity: 0.7, "&:hover": { opacity: 1 } },
  };
}
