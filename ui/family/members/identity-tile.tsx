/** One kind of identity document: the member's own number with its papers, or the offer to add it. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { logger } from "../../shell/bridge/logger";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { useFocusKept } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { MoreActions, showsActionsWhenUsed } from "../../shell/more-actions";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import {
  CardDocuments,
  CardWithDocuments,
  useDocumentCount,
} from "../../shell/papers/card-with-documents";
import { getDisplayValue } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { insuranceFieldLabelSx } from "../../shell/records/look";
import { useSnackbar } from "../../shell/snackbar";
import { CopyButton } from "../copy-button";
import { UnifiedRecordDialog } from "./add-record-dialog";
import { orFailure } from "./family-change";
import { trackFamily } from "./family-events";
import type { Entry, IdentityDocumentConfig } from "./record-configs";

/**
 * Shows one kind of identity document of a member, either as a filled card or as a dashed tile
 * that offers to add it; whether `entry` is there decides which. The empty tile opens the shared
 * record dialog and shows its progress. The filled card masks the number, copies it, holds the
 * attached papers and deletes the record after a question. The entry is not kept in state here:
 * adding, removing and attaching end in `onChanged`, and the tile changes form when the caller
 * passes a different `entry`.
 */
interface IdentityTileProps {
  config: IdentityDocumentConfig;
  profileId: number;
  /** Absent while the member has none. */
  entry?: Entry;
  /** The member's documents are others now. */
  onChanged(): void;
}

/**
 * The filled card is keyed by the entry's id, so a record that replaces another starts with fresh
 * state and does not inherit an open question or the papers of the last one.
 */
export function IdentityTile(props: IdentityTileProps) {
  const { config, profileId, entry, onChanged } = props;
  const { label, table, detailType } = config;
  const [isAdding, setAdding] = useState(false);
  // Set by the dialog through `onSubmitting`. It lives here because the tile behind the dialog
  // shows the spinner and must not be clicked again meanwhile.
  const [isSubmitting, setSubmitting] = useState(false);
  // Belongs to the outer box, which remains when the empty tile gives way to the filled card or
  // the other way round.
  const place = useFocusKept<HTMLDivElement>();
  return (
    <Box {...place} sx={{ display: "grid", minWidth: 0 }}>
      {entry ? (
        <CardWithDocuments
          key={entry.id}
          table={table}
          id={entry.id}
          title={label}
          onAttached={(count) => {
            // Tracks how many papers were attached, then tells the caller, as the member's
            // documents are no longer what was last read.
            trackFamily("document_attached", { detail_type: detailType, count });
            onChanged();
          }}
          onAttachFailed={() => trackFamily("document_attach_failed", { detail_type: detailType })}
        >
          <FilledTile {...props} entry={entry} />
        </CardWithDocuments>
      ) : (
        <ButtonBase
          aria-label={`Add ${label}`}
          disabled={isSubmitting}
          onClick={() => setAdding(true)}
          sx={emptyTile}
        >
          {isSubmitting ? (
            <CircularProgress size={20} aria-label="Adding" />
          ) : (
            <>
              <Heading config={config} />
              <Typography variant="body2">Add {label}</Typography>
            </>
          )}
        </ButtonBase>
      )}
      {isAdding && (
        <UnifiedRecordDialog
          config={config}
          profileId={profileId}
          onSubmitting={setSubmitting}
          onAdded={onChanged}
          onClose={() => setAdding(false)}
        />
      )}
    </Box>
  );
}

/**
 * A component of its own, so that `useDocumentCount` runs beneath `CardWithDocuments` and not
 * beside it. The type makes `entry` required, which the caller has checked. Its removal passes
 * only the profile and no record id, unlike that of a contact, which names the one to remove.
 */
function FilledTile({ config, profileId, entry, onChanged }: IdentityTileProps & { entry: Entry }) {
  const { label } = config;
  const [isLeaving, setLeaving] = useState(false);
  const { isDataHidden } = usePrivacy();
  const { showSnackbar } = useSnackbar();
  // Used for the text and for its tooltip, so hovering over a shortened number shows no more than
  // the mask allows.
  const shown = getDisplayValue(entry.value, config.mask, isDataHidden);
  const papers = useDocumentCount();

  const copy = async () => {
    try {
      if (!navigator.clipboard) return;
      // Copies the full value even while the screen shows it masked. It is awaited so that the
      // success message comes only after the write, and so that a refusal by the browser ends up
      // in the catch below.
      await navigator.clipboard.writeText(entry.value);
      showSnackbar(`${label} copied to clipboard`, "success");
    } catch (error) {
      logger.error("Failed to copy to clipboard", error);
      showSnackbar("Failed to copy. Please try again.", "error");
    }
  };

  return (
    <Box role="group" aria-label={label} sx={filledTile}>
      <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
        <Heading config={config} />
        <MoreActions
          actions={[{ text: "Delete", icon: "trash", run: () => setLeaving(true), isDanger: true }]}
        />
      </Box>
      <Box sx={{ display: "flex", alignItems: "center", gap: 0.5, mb: 1 }}>
        <Tooltip title={shown}>
          <Typography noWrap sx={{ fontWeight: 600 }}>
            {shown}
          </Typography>
        </Tooltip>
        <CopyButton label={`Copy ${label}`} onClick={copy} />
      </Box>
      <CardDocuments />
      {isLeaving && (
        <ConfirmDialog
          title={`Delete ${label}?`}
          confirm="Delete"
          confirming="Deleting..."
          failure={`Failed to remove ${label}. Try again.`}
          run={() => orFailure(config.remove(profileId), `Failed to remove ${label}`)}
          onFailed={() => setLeaving(false)}
          onClose={() => setLeaving(false)}
          onDone={({ message }) => {
            // An empty message gives way to the general sentence. After `onChanged` the caller
            // reads again, and once `entry` is absent the tile turns back into the offer.
            showSnackbar(message || `${label} removed.`, "success");
            onChanged();
          }}
        >
          Are you sure you want to delete the {label}?
          {papers > 0 && (
            <Box component="p" sx={{ mt: 1, mb: 0 }}>
              {papers === 1
                ? "Its document is taken off it. It stays in Documents."
                : `Its ${papers} documents are taken off it. They stay in Documents.`}
            </Box>
          )}
        </ConfirmDialog>
      )}
    </Box>
  );
}

/**
 * Shared by the empty and the filled tile, so icon and label look the same in both.
 */
function Heading({ config }: { config: IdentityDocumentConfig }) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1, color: "text.secondary" }}>
      <MinimalistIcon name={config.icon} size="sm" />
      <Typography sx={insuranceFieldLabelSx}>{config.label}</Typography>
    </Box>
  );
}

/**
 * Used by the contact sections too, so a change here shows there as well. The minimum height
 * equals that of the filled tile, which keeps a short tile from changing its height when a record
 * is added or removed.
 */
export const emptyTile = ({ palette, custom }: Theme) => ({
  display: "grid",
  alignContent: "center",
  justifyContent: "start",
  gap: 1,
  minHeight: 113,
  p: 2,
  textAlign: "left",
  border: `1px dashed ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
  "&:hover, &:focus-visible": { borderColor: palette.primary.main },
});

/**
 * The order counts: later keys win over the spread looks. `minWidth: 0` lets the card become
 * narrower than its content, without which a long number would widen the grid instead of being cut
 * off.
 */
const filledTile = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  ...showsActionsWhenUsed,
  minWidth: 0,
  minHeight: 113,
  px: 2,
  py: 1,
});
