/** A note in the list, with the beginning of its text. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useNavigate } from "react-router";
import { getNoteBodySearchText } from "../../../common/note-bodies";
import type { Note } from "../../../common/records/notes";
import { MinimalistIcon } from "../../shell/icons";
import { OpeningRow, RowName } from "../opening-row";
import type { NoteHandle } from "./note-order";

/**
 * Counted in code points by previewOf: a text of exactly 120 is shown whole, one of 121 loses its
 * last and gets an ellipsis.
 */
const PREVIEW_LENGTH = 120;

interface NoteRowProps {
  note: Note;
  /** Its pin was pressed. */
  onPin(): void;
  /** What makes its handle work; without it the notes can't be put in order now. */
  handle?: NoteHandle;
}

/**
 * The whole row opens the note, so each button in it has to keep its click to itself. A pinned
 * note has neither handle nor chevron, as it stands apart from the list that can be put in order.
 */
export function NoteRow({ note, onPin, handle }: NoteRowProps) {
  const { id, title, body, is_pinned } = note;
  const navigate = useNavigate();
  const pin = is_pinned ? "Unpin from Net Worth" : "Pin to Net Worth";
  return (
    <OpeningRow onOpen={() => navigate(`/vault/notes/${id}`)} sx={is_pinned ? pinnedLook : look}>
      {!is_pinned && <Handle title={title} handle={handle} />}
      <MinimalistIcon name="file-text" style={{ flexShrink: 0 }} />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography
          noWrap
          component="div"
          sx={{ fontSize: "0.9375rem", fontWeight: is_pinned ? "fontWeightBold" : 500 }}
        >
          <RowName>{title}</RowName>
        </Typography>
        <Typography variant="body2" noWrap>
          {previewOf(body)}
        </Typography>
      </Box>
      <Tooltip title={pin} describeChild>
        <IconButton
          size="small"
          className="when-used"
          aria-label={`${pin}: ${title}`}
          onClick={(event) => {
            // Otherwise the click would go on to OpeningRow and open the note as well as asking
            // about the pin.
            event.stopPropagation();
            onPin();
          }}
        >
          <MinimalistIcon name={is_pinned ? "pin-off" : "pin"} size="sm" />
        </IconButton>
      </Tooltip>
      {!is_pinned && <MinimalistIcon name="chevron-right" className="when-used" />}
    </OpeningRow>
  );
}

/**
 * Without a handle an empty box takes the same place, so the hint can still be found where the
 * handle would be.
 */
function Handle({ title, handle }: { title: string; handle?: NoteHandle }) {
  if (!handle)
    return (
      <Tooltip title="Clear search to reorder">
        <Box sx={handleLook} />
      </Tooltip>
    );
  // The props of the handle are spread first, so size, class, click and look given here win over
  // any of the same name in it.
  return (
    <IconButton
      {...handle}
      size="small"
      className="when-used"
      aria-label={`Move ${title}`}
      aria-description="Drag it, or use the arrow keys"
      onClick={(event) => event.stopPropagation()}
      sx={{ ...handleLook, cursor: "grab" }}
    >
      <MinimalistIcon name="grip-vertical" size="sm" />
    </IconButton>
  );
}

/**
 * Works on the text drawn from the stored body, not on the body itself. Nothing but blanks gives
 * the dash.
 */
function previewOf(body: string): string {
  const text = getNoteBodySearchText(body).trim();
  if (!text) return "–";
  // Not in the middle of a pictograph, which is two in the computer's count.
  const letters = [...text];
  return letters.length > PREVIEW_LENGTH ? `${letters.slice(0, PREVIEW_LENGTH).join("")}…` : text;
}

/** Beside the row's content, which begins where that of the pinned one does. */
const handleLook = {
  position: "absolute",
  left: 0,
  width: 24,
  height: "100%",
  p: 0,
  borderRadius: 0,
};

/**
 * The row is what the absolutely placed handle is measured against. Buttons are hidden by opacity
 * alone, so they can still take the focus, and focus-within then shows them to the keyboard.
 */
const look = {
  position: "relative",
  pl: 3,
  "& .when-used": { opacity: 0, transition: "opacity 0.15s" },
  "&:hover .when-used, &:focus-within .when-used": { opacity: 1 },
};

/**
 * Needs no relative position, as no handle is placed in it.
 */
const pinnedLook = ({ palette, custom }: Theme) => ({
  pl: 3,
  border: `1px solid ${alpha(palette.primary.main, 0.25)}`,
  borderRadius: custom.borderRadius.lg,
  backgroundColor: alpha(palette.primary.main, 0.06),
  "&:hover": { backgroundColor: alpha(palette.primary.main, 0.1) },
});
