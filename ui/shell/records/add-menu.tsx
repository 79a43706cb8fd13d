/** What can be added to a page of records. */
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Divider from "@mui/material/Divider";
import ListItemIcon from "@mui/material/ListItemIcon";
import ListSubheader from "@mui/material/ListSubheader";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import { MinimalistIcon } from "../icons";
import type { AddOffer } from "./record-page";

/**
 * Rows is only passed through: it ties the offers to onAdd, so that the handler gets back the very
 * type of offer that the page put in.
 */
interface AddMenuProps<Rows> {
  id?: string;
  label?: string;
  /** Says more about it under the pointer. */
  hint?: string;
  /** Takes the label's place while something is being added; nothing else can be meanwhile. */
  working?: string;
  /** Leads back to where it is being added. */
  onWorking?(): void;
  /** A single one needs no menu. */
  offers: readonly AddOffer<Rows>[];
  /**
   * Gets the chosen offer itself, not its label or position.
   */
  onAdd(offer: AddOffer<Rows>): void;
}

/**
 * Draws a plain button for a single offer, and a button with a menu otherwise. While something is
 * being added, that second button shows a spinner and the working text, and a click calls
 * onWorking instead of opening the menu; without onWorking it is disabled.
 */
export function AddMenu<Rows>(props: AddMenuProps<Rows>) {
  const { id, label = "Add", hint = "", working, onWorking, offers, onAdd } = props;
  // Both whether the menu is open and where it hangs: null means closed.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // With no offers "only" is undefined, so the check below must test it as well as the length of
  // the rest.
  const [only, ...others] = offers;
  // Shared by both buttons. The one with the menu spreads it first, and then sets its own
  // startIcon over this one.
  const button = {
    id,
    variant: "contained",
    size: "small",
    startIcon: <MinimalistIcon name="plus" size="sm" />,
  } as const;
  if (only && others.length === 0)
    return (
      <Button {...button} onClick={() => onAdd(only)}>
        {label}
      </Button>
    );
  // The span around the button lets the hint appear even when the button is disabled, since a
  // disabled one sends no pointer events. In the menu each offer with a section draws a heading,
  // and a divider unless it is the first offer. So name the section on the first offer of a group
  // only: sections A, none, B give two headings with one divider between them.
  return (
    <>
      <Tooltip title={hint} describeChild>
        <span>
          <Button
            {...button}
            aria-haspopup={working ? undefined : "menu"}
            aria-expanded={working ? undefined : Boolean(anchor)}
            onClick={(event) => (working ? onWorking?.() : setAnchor(event.currentTarget))}
            disabled={Boolean(working && !onWorking)}
            startIcon={working ? <CircularProgress size={14} color="inherit" /> : button.startIcon}
            endIcon={!working && <MinimalistIcon name="chevron-down" size="sm" />}
          >
            {working ?? label}
          </Button>
        </span>
      </Tooltip>
      <Menu
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
        transformOrigin={{ vertical: "top", horizontal: "right" }}
      >
        {offers.flatMap((offer, at) => [
          offer.section && at > 0 && <Divider key={`before ${offer.section}`} />,
          offer.section && (
            <ListSubheader key={`above ${offer.section}`} sx={{ lineHeight: 2.25 }}>
              {offer.section}
            </ListSubheader>
          ),
          <MenuItem
            key={offer.label}
            onClick={() => {
              // Closed first, so that the menu isn't left standing over whatever onAdd opens.
              setAnchor(null);
              onAdd(offer);
            }}
          >
            <ListItemIcon>
              <MinimalistIcon name={offer.icon} size="sm" />
            </ListItemIcon>
            {offer.label}
          </MenuItem>,
        ])}
      </Menu>
    </>
  );
}
