/**
 * The one rich-text field of the window: for notes, for the notes field of every record, and for
 * messages to support. It is large, so it is loaded when the first one is shown.
 */
import Box from "@mui/material/Box";
import { Suspense, useRef } from "react";
import { screen } from "../page/routing";
import { EDITOR_HEIGHT } from "./note-text";

export interface NoteEditorProps {
  /**
   * The document as JSON text, read only when the editor is created: whoever puts other content in
   * its place gives another `instanceKey`.
   */
  value: string;
  /** Gets the whole document after every change by the user, and never for opening one. */
  onChange?(document: string): void;
  editable: boolean;
  placeholder?: string;
  instanceKey: string;
  /** Puts the cursor there, once for each key. */
  autoFocus?: "start" | "end" | false;
  fontFamily?: string;
  /** Dialogs take the lower one with smaller text. */
  variant?: "default" | "compact";
  showPlaceholderOnlyWhenEmpty?: boolean;
  /** What the field is called for those who don't see the words above it. */
  label?: string;
}

const NoteEditor = screen(async () => (await import("./note-editor")).NoteEditor);

export function NoteRichTextEditor(props: NoteEditorProps) {
  const { instanceKey, placeholder, showPlaceholderOnlyWhenEmpty, editable, variant } = props;
  const focusedKey = useRef<string>(undefined);
  return (
    <Suspense
      fallback={
        <Box sx={{ minHeight: editable ? EDITOR_HEIGHT[variant ?? "default"] : undefined }} />
      }
    >
      <NoteEditor
        key={JSON.stringify([instanceKey, placeholder, showPlaceholderOnlyWhenEmpty])}
        {...props}
        focusedKey={focusedKey}
      />
    </Suspense>
  );
}
