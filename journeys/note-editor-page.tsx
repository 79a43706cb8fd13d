/** A page with the rich-text editor and a field before it; its test says what it is given. */
import CssBaseline from "@mui/material/CssBaseline";
import { ThemeProvider } from "@mui/material/styles";
import { useState } from "react";
import { createRoot } from "react-dom/client";
import { NoteRichTextEditor } from "../ui/shell/notes/note-rich-text-editor";
import { createAppTheme } from "../ui/shell/theme/theme";

type Props = Parameters<typeof NoteRichTextEditor>[0];

const changes: string[] = [];

function Page() {
  const [props, setProps] = useState<Partial<Props>>({});
  const { value = "", instanceKey = "first", editable = true, ...others } = props;
  const show = (next: Partial<Props>) => setProps((old) => ({ ...old, ...next }));
  Object.assign(globalThis, { show, changes });
  return (
    <>
      <input aria-label="Title" />
      <NoteRichTextEditor
        {...others}
        value={value}
        instanceKey={instanceKey}
        editable={editable}
        onChange={(document) => changes.push(document)}
      />
    </>
  );
}

createRoot(document.body.appendChild(document.createElement("div"))).render(
  <ThemeProvider theme={createAppTheme(location.hash === "#dark" ? "dark" : "light")}>
    <CssBaseline />
    <Page />
  </ThemeProvider>,
);
