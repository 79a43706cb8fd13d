/** How the holdings are looked at: grouped by what, drawn or listed, and in which order. */
import IconButton from "@mui/material/IconButton";
import ListItemIcon from "@mui/material/ListItemIcon";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import type { FundViewType } from "../../../common/records/funds";
import { MinimalistIcon } from "../../shell/icons";
import { type Choice, Choices } from "../page/choices";
import { sortOptions } from "../performance-texts";

/**
 * "overview" is the value behind the choice that reads "Chart".
 */
export type DisplayMode = "overview" | "list";
/**
 * Taken from sortOptions, so an order added to that list is known here and appears in the menu
 * without further change.
 */
export type SortBy = (typeof sortOptions)[number]["value"];

/**
 * The value is what callers store and get back, the text is what people read: "Account" is shown
 * as "Family". Renaming a text is harmless, but a value has to stay one of FundViewType.
 */
const VIEWS: readonly Choice<FundViewType>[] = [
  { value: "Account", text: "Family", icon: "users", label: "view by family" },
  { value: "Category", text: "Category", icon: "layers", label: "view by category" },
  { value: "Scheme", text: "Scheme", icon: "file-text", label: "view by scheme" },
  { value: "AMC", text: "AMC", icon: "landmark", label: "view by amc" },
];

const DISPLAYS: readonly Choice<DisplayMode>[] = [
  { value: "overview", text: "Chart", icon: "pie-chart", label: "Chart View" },
  { value: "list", text: "List", icon: "list", label: "List View" },
];

interface ViewOptionsProps {
  viewMode: FundViewType;
  onViewModeChange(view: FundViewType): void;
  label?: string;
}

/**
 * Keeps no state: the choice shown is the viewMode passed in, so the caller must hand the new one
 * back after onViewModeChange, or nothing appears to change.
 */
export function ViewOptions({ viewMode, onViewModeChange, label = "View By" }: ViewOptionsProps) {
  return (
    <Choices
      label={label}
      name="view mode"
      color="primary"
      choices={VIEWS}
      chosen={viewMode}
      onChoose={onViewModeChange}
    />
  );
}

interface DisplayToggleProps {
  displayMode: DisplayMode;
  onDisplayModeChange(display: DisplayMode): void;
  label?: string;
  iconOnly?: boolean;
}

/**
 * Controlled by its caller in the same way. Left out, iconOnly goes on as undefined, and the
 * default is up to Choices.
 */
export function DisplayToggle(props: DisplayToggleProps) {
  const { displayMode, onDisplayModeChange, label = "Display", iconOnly } = props;
  return (
    <Choices
      label={label}
      name="display mode"
      color="secondary"
      choices={DISPLAYS}
      chosen={displayMode}
      onChoose={onDisplayModeChange}
      iconOnly={iconOnly}
    />
  );
}

interface SortOptionsProps {
  sortBy: SortBy;
  /**
   * Also called when the order already in force is picked again, so it has to put up with an
   * unchanged value.
   */
  onSortChange(sortBy: SortBy): void;
  disabled?: boolean;
}

/**
 * A button with a menu of all orders. The span between tooltip and button is needed for the
 * disabled state: a disabled button sends no pointer events, and the tooltip would have nothing to
 * react to.
 */
export function SortOptions({ sortBy, onSortChange, disabled = false }: SortOptionsProps) {
  // The button itself while the menu is open, null while it is shut. One state thus tells both
  // whether the menu shows and where it hangs, and the two can't get out of step.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // If sortBy isn't in the list this is undefined: the tooltip then reads "Sort By", the icon
  // points down as for a descending order, and no entry is ticked.
  const current = sortOptions.find(({ value }) => value === sortBy);
  return (
    <>
      <Tooltip title={current?.label ?? "Sort By"} describeChild>
        <span>
          <IconButton
            size="small"
            aria-label="Sort By"
            aria-haspopup="menu"
            aria-expanded={Boolean(anchor)}
            disabled={disabled}
            onClick={(event) => setAnchor(event.currentTarget)}
            sx={{ border: 1, borderColor: "divider" }}
          >
            <MinimalistIcon
              name={current?.direction === "asc" ? "sort-asc" : "sort-desc"}
              size="sm"
            />
          </IconButton>
        </span>
      </Tooltip>
      <Menu
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
        transformOrigin={{ vertical: "top", horizontal: "right" }}
        slotProps={{ paper: { sx: { minWidth: 240 } } }}
      >
        {sortOptions.map(({ value, label }) => (
          <MenuItem
            key={value}
            selected={value === sortBy}
            onClick={() => {
              // Picking an entry doesn't close the menu by itself: onClose answers only to a click
              // outside or Escape and the like, so the anchor is cleared here.
              setAnchor(null);
              onSortChange(value);
            }}
            sx={{ fontWeight: value === sortBy ? 500 : undefined }}
          >
            <ListItemIcon>
              {value === sortBy && <MinimalistIcon name="check" size="sm" />}
            </ListItemIcon>
            {label}
          </MenuItem>
        ))}
      </Menu>
    </>
  );
}
