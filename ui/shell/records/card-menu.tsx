/** What can be done with the record of a card. */
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { alpha, type Theme } from "@mui/material/styles";
import { MinimalistIcon } from "../icons";

interface InsurancePolicyCardMenuProps {
  /** Open while there is one. */
  menuAnchor: HTMLElement | null;
  /**
   * Blocks "Delete" alone, so that it can't be started twice; viewing and editing stay possible.
   */
  isDeleting: boolean;
  /**
   * Must set menuAnchor back to null, as the menu has no open state of its own. It runs when the
   * menu is dismissed and also before each chosen action.
   */
  onClose(): void;
  onView(): void;
  onEdit(): void;
  onDelete(): void;
}

export function InsurancePolicyCardMenu(props: InsurancePolicyCardMenuProps) {
  const { menuAnchor, isDeleting, onClose, onView, onEdit, onDelete } = props;
  // Only the last entry has isDanger at all, which is why it is tested with "in" below: that one
  // test picks both the red look and the lock during deletion.
  const entries = [
    { text: "View", icon: "eye", run: onView },
    { text: "Edit", icon: "edit", run: onEdit },
    { text: "Delete", icon: "trash", run: onDelete, isDanger: true },
  ] as const;
  return (
    <Menu
      open={Boolean(menuAnchor)}
      anchorEl={menuAnchor}
      onClose={onClose}
      // The card below opens with a click and with the same keys.
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => event.stopPropagation()}
      anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
      transformOrigin={{ vertical: "top", horizontal: "right" }}
      slotProps={{ paper: { sx: paper } }}
    >
      {entries.map(({ text, icon, run, ...entry }) => (
        <MenuItem
          key={text}
          disabled={"isDanger" in entry && isDeleting}
          onClick={() => {
            // Comes before the action, so the menu is already told to close when a dialog or a
            // deletion starts.
            onClose();
            run();
          }}
          sx={[{ gap: 1.5 }, "isDanger" in entry && danger]}
        >
          <MinimalistIcon name={icon} size="sm" />
          {text}
        </MenuItem>
      ))}
    </Menu>
  );
}

const paper = ({ palette, custom }: Theme) => ({
  minWidth: 140,
  border: `1px solid ${alpha(palette.primary.main, 0.1)}`,
  borderRadius: custom.borderRadius.md,
  boxShadow: custom.config.shadows.md,
});

/**
 * The disabled look is set here too, to keep the entry readable as the red one while a deletion
 * runs.
 */
const danger = ({ palette }: Theme) => ({
  color: palette.error.dark,
  "&:hover": { backgroundColor: alpha(palette.error.main, 0.08) },
  "&.Mui-disabled": { opacity: 0.6 },
});
