/** What can be done with one thing on the page, behind its three dots. */
import IconButton from "@mui/material/IconButton";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import { type IconName, MinimalistIcon } from "./icons";

export interface Action {
  text: string;
  icon: IconName;
  run(): void;
  isDanger?: boolean;
}

interface MoreActionsProps {
  actions: readonly Action[];
  label?: string;
  /** For screen readers, where a page has several of them. */
  name?: string;
}

export function MoreActions({ actions, label = "More actions", name }: MoreActionsProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <Tooltip title={label}>
        <IconButton
          size="small"
          className="more-actions"
          aria-label={name ?? label}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={(event) => {
            event.stopPropagation();
            setAnchor(event.currentTarget);
            setOpen(true);
          }}
          sx={{ "&[aria-expanded=true]": { opacity: 1 } }}
        >
          <MinimalistIcon name="more-vertical" size="sm" />
        </IconButton>
      </Tooltip>
      {/* A page can have hundreds, and most of them are never opened. */}
      {anchor && (
        <Menu
          open={isOpen}
          anchorEl={anchor}
          onClose={close}
          // The card below opens with a click and with the same keys.
          onClick={(event) => event.stopPropagation()}
          onKeyDown={(event) => event.stopPropagation()}
          anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
          transformOrigin={{ vertical: "top", horizontal: "right" }}
          slotProps={{ paper: { sx: paper } }}
        >
          {actions.map(({ text, icon, run, isDanger }) => (
            <MenuItem
              key={text}
              onClick={() => {
                close();
                run();
              }}
              sx={[{ gap: 1.5 }, isDanger ? danger : {}]}
            >
              <MinimalistIcon name={icon} size="sm" />
              {text}
            </MenuItem>
          ))}
        </Menu>
      )}
    </>
  );
}

/** For the look of a card: the dots are seen only when something is done with it. */
export const showsActionsWhenUsed = {
  "& .more-actions": { opacity: 0, transition: "opacity 0.15s" },
  "&:hover .more-actions, &:focus-within .more-actions": { opacity: 1 },
  "@media (hover: none)": { "& .more-actions": { opacity: 1 } },
};

const paper = ({ palette, custom }: Theme) => ({
  minWidth: 140,
  border: `1px solid ${alpha(palette.primary.main, 0.1)}`,
  borderRadius: custom.borderRadius.md,
  boxShadow: custom.config.shadows.md,
});

const danger = ({ palette }: Theme) => ({
  color: palette.error.dark,
  "&:hover": { backgroundColor: alpha(palette.error.main, 0.08) },
});
