/** The buttons over a note while it is written. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { type ChainedCommands, type Editor, useEditorState } from "@tiptap/react";
import { Bold, Italic, List, ListChecks, ListOrdered, Strikethrough } from "lucide-react";
import { type ReactNode, useState } from "react";
import { goOnWithArrows } from "../arrow-keys";

/**
 * Draws buttons that change the format of the selected text and show which formats hold there. One
 * table of tools drives it all: its groups are drawn as they stand, and its flat form is asked for
 * what is active. A click runs the tool's command on the editor, the editor's new state runs the
 * selector again, and the names that come out of it decide which buttons look pressed. Names also
 * serve as React keys and mark the button that Tab reaches, so no two tools may share one.
 */
interface Tool {
  name: string;
  glyph: ReactNode;
  /** The kind of text that it makes, and by which it is active. */
  kind: string;
  /**
   * Only headings have it. Without it a tool is active by its kind alone.
   */
  level?: 1 | 2;
  /**
   * Adds its command to the chain and hands the chain back; nothing happens to the text until the
   * caller runs it.
   */
  toggle(commands: ChainedCommands): ChainedCommands;
}

/**
 * Each inner list is drawn as one group, in this order, with a line between groups. `as const`
 * keeps 1 and 2 as literal types, which `level` asks for; as plain numbers they would not fit.
 */
const GROUPS: Tool[][] = [
  ([1, 2] as const).map((level) => ({
    name: `Heading ${level}`,
    glyph: <HeadingGlyph label={`H${level}`} />,
    kind: "heading",
    level,
    toggle: (commands) => commands.toggleHeading({ level }),
  })),
  [
    { name: "Bold", glyph: <Bold />, kind: "bold", toggle: (c) => c.toggleBold() },
    { name: "Italic", glyph: <Italic />, kind: "italic", toggle: (c) => c.toggleItalic() },
    {
      name: "Strikethrough",
      glyph: <Strikethrough />,
      kind: "strike",
      toggle: (c) => c.toggleStrike(),
    },
  ],
  [
    {
      name: "Bullet list",
      glyph: <List />,
      kind: "bulletList",
      toggle: (c) => c.toggleBulletList(),
    },
    {
      name: "Numbered list",
      glyph: <ListOrdered />,
      kind: "orderedList",
      toggle: (c) => c.toggleOrderedList(),
    },
    {
      name: "Checklist",
      glyph: <ListChecks />,
      kind: "taskList",
      toggle: (c) => c.toggleTaskList(),
    },
  ],
];
/**
 * Made once, because the selector goes through it at every change in the editor.
 */
const TOOLS = GROUPS.flat();

interface NoteToolbarProps {
  editor: Editor;
  isThin: boolean;
  /** Keeps its place. */
  isHidden: boolean;
}

/**
 * When hidden, the toolbar still takes up its height, so the text below doesn't jump when it
 * appears. Its buttons can't be reached by Tab in that time either, as `visibility` takes them out
 * of the order.
 */
export function NoteToolbar({ editor, isThin, isHidden }: NoteToolbarProps) {
  // Holds names, not tools. The hook compares the old and new list by content, so a change that
  // leaves the formats as they were doesn't draw the toolbar again.
  const active = useEditorState({
    editor,
    // The level is passed on only where there is one, so that "Heading 1" isn't lit in a heading
    // of level 2. Bold text in such a heading gives ["Heading 2", "Bold"].
    selector: () =>
      TOOLS.filter(({ kind, level }) => editor.isActive(kind, level && { level })).map(
        ({ name }) => name,
      ),
  });
  // One stop for the Tab key; the arrow keys go from button to button.
  const [reached, setReached] = useState(TOOLS[0]?.name);

  return (
    <Box
      role="toolbar"
      aria-label="Formatting"
      onKeyDown={(event) => {
        // The length tells letters from named keys: "a" has 1 and moves on to the text, "Enter"
        // has 5 and stays. The space is left out because it presses the focused button.
        goOnWithArrows(event);
        // Whoever comes here by Tab and writes means the text. It gets this key, too.
        if (event.key.length === 1 && event.key !== " ") editor.view.focus();
      }}
      sx={[toolbar, isThin && thin, isHidden && { visibility: "hidden" }]}
    >
      {GROUPS.map((tools) => (
        <Box key={tools[0]?.name} sx={group}>
          {tools.map(({ name, glyph, toggle }) => (
            <Tooltip key={name} title={name}>
              <ButtonBase
                aria-pressed={active.includes(name)}
                tabIndex={name === reached ? 0 : -1}
                onFocus={() => setReached(name)}
                // The text keeps the focus, and with it the selection.
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => {
                  // At once: the chain's own focus waits for a frame, and loses the next letter.
                  editor.view.focus();
                  // The chain gathers its commands into one transaction, which `run` applies.
                  toggle(editor.chain().focus()).run();
                }}
              >
                {glyph}
              </ButtonBase>
            </Tooltip>
          ))}
        </Box>
      ))}
    </Box>
  );
}

/**
 * Letters in place of an icon. The toolbar sizes its icons by a rule for svg, which doesn't reach
 * these, so they bring their own size.
 */
function HeadingGlyph({ label }: { label: "H1" | "H2" }) {
  return (
    <Box
      component="span"
      sx={{
        fontSize: label === "H1" ? "0.7rem" : "0.68rem",
        fontWeight: 600,
        lineHeight: 1,
        letterSpacing: "0.02em",
      }}
    >
      {label}
    </Box>
  );
}

/** It stays in sight over a long note. */
const toolbar = ({ palette, spacing, custom }: Theme) => ({
  position: "sticky",
  top: 0,
  zIndex: 1,
  display: "flex",
  flexWrap: "wrap",
  padding: spacing(0.75, 1),
  borderBottom: `1px solid ${palette.divider}`,
  borderRadius: "5px 5px 0 0",
  backgroundColor: palette.background.paper,
  "& button": {
    fontFamily: custom.config.typography.fontFamily,
    width: 32,
    height: 32,
    border: "1px solid transparent",
    borderRadius: custom.borderRadius.sm,
    color: palette.text.secondary,
    "& svg": { width: 18, height: 18 },
    "&:hover": { backgroundColor: palette.surface.hover, color: palette.text.primary },
    "&:focus-visible": { outline: `2px solid ${palette.primary.main}`, outlineOffset: -1 },
    "&[aria-pressed='true']": {
      color: custom.config.colors.readable.primary,
      backgroundColor: alpha(palette.primary.main, 0.12),
      borderColor: alpha(palette.primary.main, 0.35),
    },
  },
});

/**
 * Comes after `toolbar` in the list of styles and so wins where both set a value: buttons of 28
 * pixels instead of 32, icons of 16 instead of 18. Colours and the look of a pressed button stay
 * as they are there.
 */
const thin = {
  py: 0.25,
  "& button": { width: 28, height: 28, "& svg": { width: 16, height: 16 } },
};

/**
 * The rule for a group that follows another draws the line, so the first has none: three groups
 * get two lines.
 */
const group = ({ palette }: Theme) => ({
  display: "flex",
  gap: "2px",
  "& + &": { marginLeft: 1, paddingLeft: 1, borderLeft: `1px solid ${palette.divider}` },
});
