/** How the holdings are looked at: grouped by what, drawn or listed, and in which order. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import ListItemIcon from "@mui/material/ListItemIcon";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import type { Theme } from "@mui/material/styles";
import ToggleButton from "@mui/material/ToggleButton";
import ToggleButtonGroup from "@mui/material/ToggleButtonGroup";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type { FundViewType } from "../../../common/records/funds";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { sortOptions } from "../performance-texts";

export type DisplayMode = "overview" | "list";
export type SortBy = (typeof sortOptions)[number]["value"];

interface Choice<Value> {
  value: Value;
  text: string;
  icon: IconName;
  label: string;
}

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

interface ChoicesProps<Value> {
  /** In front of the buttons; none when it is empty. */
  label: string;
  /** Of the group, for screen readers. */
  name: string;
  color: "primary" | "secondary";
  choices: readonly Choice<Value>[];
  chosen: Value;
  onChoose(value: Value): void;
  iconOnly?: boolean;
}

function Choices<Value extends string>(props: ChoicesProps<Value>) {
  const { label, name, color, choices, chosen, onChoose, iconOnly } = props;
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
      {label && <Typography variant="body2">{label}</Typography>}
      <ToggleButtonGroup
        exclusive
        size="small"
        aria-label={name}
        value={chosen}
        // Without a value the chosen one was clicked again.
        onChange={(_, value: Value | null) => value && onChoose(value)}
        sx={track}
      >
        {choices.map(({ value, text, icon, label }) => (
          <ToggleButton
            key={value}
            value={value}
            aria-label={label}
            disableFocusRipple
            // The keyboard stays where it was.
            onMouseDown={(event) => event.preventDefault()}
            sx={(theme) => button(theme, color, iconOnly ? 40 : 68)}
          >
            <MinimalistIcon name={icon} size="sm" />
            {!iconOnly && text}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
    </Box>
  );
}

interface SortOptionsProps {
  sortBy: SortBy;
  onSortChange(sortBy: SortBy): void;
  disabled?: boolean;
}

export function SortOptions({ sortBy, onSortChange, disabled = false }: SortOptionsProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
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

const track = ({ palette, custom }: Theme) => ({
  p: 0.25,
  borderRadius: custom.borderRadius.md,
  backgroundColor: custom.config.colors.background.tertiary,
  "& .MuiToggleButton-root": { border: "none", color: palette.text.secondary },
});

const button = (
  { palette, custom, shadows }: Theme,
  color: "primary" | "secondary",
  width: number,
) => {
  const { border, background, readable } = custom.config.colors;
  const raised = palette.mode === "dark" ? border.medium : background.elevated;
  return {
    minWidth: width,
    height: 28,
    gap: 0.5,
    px: 1,
    py: 0,
    textTransform: "none",
    "&&": { borderRadius: custom.borderRadius.sm },
    "&&.Mui-selected": {
      color: readable[color === "primary" ? "primary" : "info"],
      backgroundColor: raised,
      boxShadow: shadows[1],
      "&:hover": { backgroundColor: raised },
    },
  };
};
