/** What can be added to a page of records. */
import Button from "@mui/material/Button";
import ListItemIcon from "@mui/material/ListItemIcon";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { useState } from "react";
import { MinimalistIcon } from "../icons";
import type { AddOffer } from "./record-page";

export const ADD_BUTTON = "add-record";

interface AddMenuProps<Rows> {
  offers: readonly AddOffer<Rows>[];
  onAdd(list: keyof Rows): void;
}

export function AddMenu<Rows>({ offers, onAdd }: AddMenuProps<Rows>) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <Button
        id={ADD_BUTTON}
        variant="contained"
        size="small"
        aria-haspopup="menu"
        aria-expanded={Boolean(anchor)}
        onClick={(event) => setAnchor(event.currentTarget)}
        startIcon={<MinimalistIcon name="plus" size="sm" />}
        endIcon={<MinimalistIcon name="chevron-down" size="sm" />}
      >
        Add
      </Button>
      <Menu
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
        transformOrigin={{ vertical: "top", horizontal: "right" }}
      >
        {offers.map(({ label, icon, list }) => (
          <MenuItem
            key={label}
            onClick={() => {
              setAnchor(null);
              onAdd(list);
            }}
          >
            <ListItemIcon>
              <MinimalistIcon name={icon} size="sm" />
            </ListItemIcon>
            {label}
          </MenuItem>
        ))}
      </Menu>
    </>
  );
}
