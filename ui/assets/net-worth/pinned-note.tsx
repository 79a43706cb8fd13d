/** The note that somebody wants to see first of all. It belongs to the whole household. */
import Box from "@mui/material/Box";
import Link from "@mui/material/Link";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { Link as RouteLink } from "react-router";
import type { NetWorthSnapshot } from "../../../common/records/net-worth";
import { track } from "../../shell/analytics";
import { MinimalistIcon } from "../../shell/icons";
import { unlessQuick } from "../../shell/page/loading";

/**
 * Shows the pinned note with a link that opens it, or a prompt or dash where there is none. The
 * loading line and the content share one grid cell. While loading, the content turns invisible but
 * still takes its room, so the panel does not collapse and grow again.
 */
interface NetWorthPinnedNoteTeaserProps {
  /** Without it nobody knows whether there is a note. */
  snapshot: NetWorthSnapshot | null;
  /**
   * May be true while a snapshot is there, on a later reading. The old note then gives way to the
   * loading line.
   */
  isLoading: boolean;
}

export function NetWorthPinnedNoteTeaser({ snapshot, isLoading }: NetWorthPinnedNoteTeaserProps) {
  // Undefined without a snapshot, null when nothing is pinned. Link and border treat both alike;
  // only the text at the bottom tells them apart.
  const note = snapshot?.pinnedNote;
  // Blank values count as missing: a title of spaces becomes "Untitled note", and a text of spaces
  // becomes a dash. Without a note, the prompt to pin one appears only if a snapshot proves that
  // there is none.
  return (
    <Box sx={[panel, Boolean(note) && filled]}>
      {isLoading && (
        <Typography variant="body2" sx={unlessQuick}>
          Loading pinned note…
        </Typography>
      )}
      <Box sx={isLoading ? hiddenUnlessQuick : undefined}>
        <Box sx={{ display: "flex", justifyContent: "space-between", gap: 2 }}>
          <Typography variant="caption" sx={{ display: "flex", alignItems: "center", gap: 0.75 }}>
            <MinimalistIcon name="pin" size="xs" />
            Pinned from notes
          </Typography>
          <Link
            component={RouteLink}
            to={note ? `/vault/notes/${note.id}` : "/vault/notes"}
            variant="body2"
            underline="hover"
            onClick={() => track("networth_notes_link_clicked", { has_pinned: Boolean(note) })}
          >
            {note ? "Open note" : "Open notes"}
          </Link>
        </Box>
        {note && (
          <Typography component="h2" variant="h5" sx={{ mt: 0.5, overflowWrap: "anywhere" }}>
            {note.title.trim() || "Untitled note"}
          </Typography>
        )}
        <Typography variant="body2" sx={text}>
          {note ? note.text.trim() || "—" : snapshot ? "Pin a note to show it here." : "—"}
        </Typography>
      </Box>
    </Box>
  );
}

/** The note keeps its room while it is read anew. */
const panel = ({ palette, custom }: Theme) => ({
  display: "grid",
  "& > *": { gridArea: "1 / 1" },
  px: 2,
  py: 1.5,
  borderRadius: custom.borderRadius.lg,
  border: `1px dashed ${palette.divider}`,
});

/**
 * Must come after `panel` in the `sx` list, so that its solid border replaces the dashed one. Both
 * are 1px wide, so the content does not shift.
 */
const filled = ({ palette }: Theme) => ({
  border: `1px solid ${alpha(palette.primary.main, 0.2)}`,
  backgroundColor: alpha(palette.primary.main, 0.05),
});

/**
 * The change to hidden waits 0.15s, so a reading that ends sooner never hides the content. When
 * loading ends, the transition goes with the style and the content is back at once. On first
 * mounting there is no earlier state to change from, so it starts hidden.
 */
const hiddenUnlessQuick = { visibility: "hidden", transition: "visibility 0s 0.15s" };

/**
 * The limit of three lines works only with the box display, the vertical orientation and the
 * hidden overflow together. `overflowWrap` breaks long words, which would otherwise be cut off at
 * the side.
 */
const text = {
  mt: 0.5,
  overflowWrap: "anywhere",
  display: "-webkit-box",
  WebkitLineClamp: 3,
  WebkitBoxOrient: "vertical",
  overflow: "hidden",
};
