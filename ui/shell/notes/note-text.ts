/** How the text of a note looks, while it is written and when it is read. */
import type { Theme } from "@mui/material/styles";
import { placeholderLook } from "../fields/form-field";

/** Of the editor with its buttons, in pixels; it grows with its text. */
export const EDITOR_HEIGHT = { default: 360, compact: 152 };

/**
 * The keys are the variants that noteText takes. Padding counts units of the theme's spacing, so
 * with a unit of 8 pixels 2 would give 16 and 1.5 would give 12. The headings are sized in em and
 * follow the font size here: an h1 of 1.5em comes to 1.5rem in the default look and 1.3125rem in
 * the compact one.
 */
const LOOKS = {
  default: { padding: 2, fontSize: "1rem", lineHeight: 1.6 },
  compact: { padding: 1.5, fontSize: "0.875rem", lineHeight: 1.5 },
};

/**
 * Gives back a function of the theme, for the `sx` of a box around the element with the class
 * "tiptap". The spread has to come before `padding`: it brings the bare number, which the next
 * line replaces by a real length for a field, or by 0 for text that is only read. The last block
 * loses its lower margin although the rule for paragraphs comes later, since its selector is the
 * more specific one. A task's label is one line high (1lh), which keeps the checkbox beside the
 * first line of a task that wraps.
 */
export const noteText =
  (variant: "default" | "compact", isField: boolean, fontFamily?: string) => (theme: Theme) => ({
    "& .tiptap": {
      ...LOOKS[variant],
      padding: isField ? theme.spacing(LOOKS[variant].padding) : 0,
      outline: "none",
      fontFamily: fontFamily ?? theme.custom.config.typography.fontFamily,
      color: theme.palette.text.primary,
      overflowWrap: "anywhere",
      "& > :last-child": { marginBottom: 0 },
      "& p": { margin: "0 0 0.5em" },
      "& h1, & h2": {
        margin: "0 0 0.4em",
        fontWeight: theme.custom.config.typography.weights.semibold,
        lineHeight: 1.3,
      },
      "& * + h1, & * + h2": { marginTop: "1em" },
      "& h1": { fontSize: "1.5em" },
      "& h2": { fontSize: "1.2em" },
      "& ul, & ol": { margin: "0 0 0.5em", paddingLeft: "1.5em" },
      "& li p": { marginBottom: "0.2em" },
      "& li ul, & li ol": { marginBottom: 0 },
      "& ul[data-type='taskList']": { listStyle: "none", paddingLeft: 0 },
      "& ul[data-type='taskList'] > li": {
        display: "flex",
        gap: "0.5em",
        "& > label": { flexShrink: 0, position: "relative", display: "flex", height: "1lh" },
        "& > div": { flex: 1, minWidth: 0 },
        "& input": {
          font: "inherit",
          width: "1em",
          height: "1em",
          margin: "auto",
          accentColor: theme.palette.primary.main,
        },
      },
      "& li[data-checked='true'] > div > p": { color: theme.palette.text.secondary },
      "& hr": {
        margin: "1em 0",
        border: "none",
        borderTop: `1px solid ${theme.palette.divider}`,
        "&.ProseMirror-selectednode": { borderColor: theme.palette.primary.main },
      },
      "& blockquote": {
        margin: "0 0 0.5em",
        paddingLeft: "1em",
        borderLeft: `3px solid ${theme.palette.divider}`,
      },
      "& code, & pre": {
        borderRadius: theme.custom.borderRadius.sm,
        backgroundColor: theme.custom.config.colors.background.tertiary,
        fontSize: "0.9em",
      },
      "& code": { padding: "0.1em 0.3em" },
      "& pre": { margin: "0 0 0.5em", padding: "0.75em 1em", "& code": { padding: 0 } },
      "& a": { color: theme.custom.config.colors.readable.primary },
      "& .ProseMirror-gapcursor::after": { borderColor: theme.palette.text.primary },
      "& [data-placeholder]::before": {
        content: "attr(data-placeholder)",
        float: "left",
        height: 0,
        opacity: placeholderLook.opacity,
        pointerEvents: "none",
      },
    },
  });
