/** A member's e-mail addresses, or phone numbers: to copy, to add to, and to remove while editing. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import ButtonBase from "@mui/material/ButtonBase";
import IconButton from "@mui/material/IconButton";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { PrimaryBadge } from "../../shell/fields/primary-badge";
import { useFocusKept } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { getDisplayValue } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { insuranceFieldLabelSx } from "../../shell/records/look";
import { useSnackbar } from "../../shell/snackbar";
import { CopyButton, type useCopying } from "../copy-button";
import { UnifiedRecordDialog } from "./add-record-dialog";
import { orFailure } from "./family-change";
import { emptyTile } from "./identity-tile";
import type { ContactRecordConfig, Entry } from "./record-configs";

/**
 * Shows one kind of contact of a member as a card with a list, or as a single tile offering to add
 * the first one when there is none. A switch in the card's heading turns the copy buttons into
 * delete buttons and back. Adding goes through the shared record dialog, removing through a hook
 * that keeps track of which contacts are on their way out. The list itself comes from the props,
 * so both ways end in `onChanged`, and the rows change only when the caller hands down new
 * contacts.
 */
interface ContactSectionProps {
  config: ContactRecordConfig;
  profileId: number;
  contacts: readonly (Entry & { isPrimary: boolean })[];
  /**
   * Handed in by the caller and not made here, so several sections can share one state. Its
   * `copied` sets the hint of each copy button in the section, not only of the one clicked.
   */
  copying: ReturnType<typeof useCopying>;
  onChanged(): void;
}

export function ContactSection(props: ContactSectionProps) {
  const { config, profileId, contacts, copying, onChanged } = props;
  // Plurals are made by adding an "s" to this and to the label, so a label in the config has to be
  // one whose plural is formed that way.
  const called = config.label.toLowerCase();
  const offer = `Add ${config.fieldLabel.toLowerCase()}`;
  // Stays set when the last contact is removed while editing. The empty tile ignores it, but a
  // contact added right after that appears in a card that is still in editing mode.
  const [isEditing, setEditing] = useState(false);
  const [isAdding, setAdding] = useState(false);
  const { leaving, remove } = useContactRecordRemoval(config, profileId, onChanged);
  const { isDataHidden } = usePrivacy();
  // Spread on the outer box, which stays mounted while the tile and the card below it take each
  // other's place.
  const place = useFocusKept<HTMLDivElement>();

  const heading = (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1, color: "text.secondary" }}>
      <MinimalistIcon name={config.icon} size="sm" />
      <Typography sx={insuranceFieldLabelSx}>{config.label}s</Typography>
    </Box>
  );

  return (
    <Box {...place} sx={{ flex: "1 1 300px", minWidth: 0, maxWidth: 400 }}>
      {contacts.length === 0 ? (
        <ButtonBase
          aria-label={offer}
          onClick={() => setAdding(true)}
          sx={[emptyTile, { width: "100%" }]}
        >
          {heading}
          <Typography variant="body2">{offer}</Typography>
        </ButtonBase>
      ) : (
        <Box role="group" aria-label={`${config.label}s`} sx={card}>
          <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
            {heading}
            {/* One button, so that the keyboard stays on it. */}
            <Button
              variant="text"
              size="small"
              aria-label={isEditing ? "Done editing" : `Edit ${called}s`}
              onClick={() => setEditing(!isEditing)}
              sx={{ minWidth: 0 }}
            >
              {isEditing ? "Done" : <MinimalistIcon name="edit" size="sm" />}
            </Button>
          </Box>
          <Box component="ul" sx={{ m: 0, p: 0, listStyle: "none" }}>
            {contacts.map(({ id, value, isPrimary }) => (
              <Box component="li" key={id} sx={row}>
                <Typography sx={{ fontWeight: 500, minWidth: 0, overflowWrap: "anywhere" }}>
                  {getDisplayValue(value, config.mask, isDataHidden)}
                </Typography>
                {!isEditing && (
                  <CopyButton
                    label={`Copy ${called}`}
                    hint={copying.copied ? "Copied!" : "Copy"}
                    onClick={() => copying.copy(value, value)}
                  />
                )}
                {isPrimary && <PrimaryBadge />}
                {isEditing && (
                  <Tooltip title={`Delete ${called}`}>
                    <span style={{ marginLeft: "auto" }}>
                      <IconButton
                        size="small"
                        color="error"
                        aria-label={`Delete ${called}`}
                        disabled={leaving.has(id)}
                        // The second click of a double one would fall on the next contact.
                        onClick={({ detail }) => detail < 2 && remove(id)}
                      >
                        <MinimalistIcon name="trash" size="sm" />
                      </IconButton>
                    </span>
                  </Tooltip>
                )}
              </Box>
            ))}
          </Box>
          <Button
            variant="text"
            size="small"
            startIcon={<MinimalistIcon name="plus" size="sm" />}
            onClick={() => setAdding(true)}
            sx={{ ml: -0.5, mt: 0.5 }}
          >
            {offer}
          </Button>
        </Box>
      )}
      {isAdding && (
        <UnifiedRecordDialog
          config={config}
          profileId={profileId}
          onAdded={onChanged}
          onClose={() => setAdding(false)}
        />
      )}
    </Box>
  );
}

/** Nobody is asked first: the address or number stays in the vault and can be picked again. */
function useContactRecordRemoval(
  config: ContactRecordConfig,
  profileId: number,
  onChanged: () => void,
) {
  const { label } = config;
  const { showSnackbar } = useSnackbar();
  // A set and not one id, because several contacts can be on their way out at once; each delete
  // button is disabled by its own id alone.
  const [leaving, setLeaving] = useState<ReadonlySet<number>>(new Set());

  const remove = async (id: number) => {
    // Ignores a second call for a contact whose removal is already running, in addition to the
    // disabled button.
    if (leaving.has(id)) return;
    // A new set is made because React compares state by reference and would skip a changed old
    // one. Starting from `last` keeps removals that began meanwhile: with 3 leaving, removing 7
    // gives {3, 7}, and when 3 is done {7} is left.
    setLeaving((last) => new Set(last).add(id));
    const logged = `Failed to remove ${label} from profile`;
    // A rejected call becomes an answer with status "error" and an empty message, so the lines
    // below run in either case and the id is always taken out of `leaving` again.
    const answer = await orFailure(config.remove(profileId, id), logged);
    // Comes before the answer is looked at, so that the button can be used again after a blocked
    // or failed removal too.
    setLeaving((last) => new Set([...last].filter((other) => other !== id)));
    // A blocked write ends here without a message from this hook, and the contact stays in the
    // list.
    if (isWriteBlocked(answer)) return;
    if (answer.status !== "success")
      return showSnackbar(answer.message || `Failed to remove ${label}. Try again.`, "error");
    // The answer's own words come first; an empty message gives way to the general sentence, as it
    // does for failures above.
    showSnackbar(answer.message || `${label} removed.`, "success");
    // Called only after success. This hook does not take the row out itself; it goes when the
    // caller passes a list without it.
    onChanged();
  };
  return { leaving, remove };
}

/**
 * The paddings come after the spread, so they win over those of the shared card look.
 */
const card = (theme: Theme) => ({ ...getContentCardSxNoHover(theme), px: 2, py: 1 });

/**
 * The minimum height keeps a row from shrinking when editing swaps its copy button for a delete
 * button.
 */
const row = { display: "flex", alignItems: "center", gap: 0.5, minHeight: 36, py: 0.5 };
