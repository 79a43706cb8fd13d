/** Picks other records to link: the vehicles of a policy, what a loan was taken for. */
import Box from "@mui/material/Box";
import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { type IconName, MinimalistIcon } from "../icons";
import { ChipsField } from "./chips-field";

interface EntityChipMultiSelectProps<Item> {
  label: string;
  items: readonly Item[];
  getItemId(item: Item): number;
  getPrimaryLabel(item: Item): string;
  getSubtitle?(item: Item): ReactNode;
  getIcon?(item: Item): IconName;
  value: readonly number[];
  onChange(ids: number[]): void;
  emptyHint?: string;
  /** Said while there is nothing to pick from. */
  emptyListPrimary?: string;
  emptyListSubtitle?: string;
  emptyListIcon?: IconName;
  createAction?: { label: string; icon?: IconName; onClick(): void };
  helperText?: string;
  disabled?: boolean;
  readOnly?: boolean;
  required?: boolean;
  closeOnSelect?: boolean;
  maxSelection?: number;
  markPrimary?: boolean;
}

export function EntityChipMultiSelect<Item>(props: EntityChipMultiSelectProps<Item>) {
  const { items, getItemId, getPrimaryLabel, value, onChange, createAction, maxSelection } = props;
  const { emptyHint = "Select (optional)", closeOnSelect = true, markPrimary = true } = props;
  const unpicked = items.filter((item) => !value.includes(getItemId(item)));
  const nameOf = (id: number) => {
    const item = items.find((item) => getItemId(item) === id);
    return item ? getPrimaryLabel(item) : String(id);
  };
  return (
    <ChipsField
      label={props.label}
      emptyHint={emptyHint}
      helperText={props.helperText}
      disabled={props.disabled}
      readOnly={props.readOnly}
      required={props.required}
      isFull={maxSelection !== undefined && value.length >= maxSelection}
      maxMenuHeight={380}
      value={value}
      nameOf={nameOf}
      onChange={onChange}
      markPrimary={markPrimary}
    >
      {(closeMenu) => [
        items.length === 0 && (
          <MenuItem key="none" disabled sx={{ "&.Mui-disabled": { opacity: 1 } }}>
            <TwoLineOption
              icon={props.emptyListIcon ?? "layers"}
              tone="muted"
              primary={props.emptyListPrimary ?? "Nothing to link yet"}
              subtitle={props.emptyListSubtitle}
            />
          </MenuItem>
        ),
        items.length > 0 && unpicked.length === 0 && (
          <MenuItem key="all" disabled sx={{ "&.Mui-disabled": { opacity: 0.7 } }}>
            All items selected
          </MenuItem>
        ),
        ...unpicked.map((item) => (
          <MenuItem
            key={getItemId(item)}
            onClick={() => {
              if (closeOnSelect) closeMenu();
              onChange(maxSelection === 1 ? [getItemId(item)] : [...value, getItemId(item)]);
            }}
          >
            <TwoLineOption
              icon={props.getIcon?.(item) ?? "layers"}
              tone="primary"
              primary={getPrimaryLabel(item)}
              subtitle={props.getSubtitle?.(item)}
            />
          </MenuItem>
        )),
        createAction && <Divider key="divider" />,
        createAction && (
          <MenuItem
            key="create"
            onClick={() => {
              closeMenu();
              createAction.onClick();
            }}
            sx={{ bgcolor: ({ palette }) => palette.surface.disabled }}
          >
            <TwoLineOption
              icon={createAction.icon ?? "plus"}
              tone="muted"
              primary={createAction.label}
            />
          </MenuItem>
        ),
      ]}
    </ChipsField>
  );
}

interface TwoLineOptionProps {
  icon: IconName;
  tone: "primary" | "muted";
  primary: string;
  subtitle?: ReactNode;
}

/** An entry of a menu that needs more than a name to be recognised. */
export function TwoLineOption({ icon, tone, primary, subtitle }: TwoLineOptionProps) {
  const colour = ({ palette }: Theme) =>
    tone === "primary" ? palette.primary.main : palette.text.secondary;
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1.25, minWidth: 0 }}>
      <Box
        sx={(theme) => ({
          display: "grid",
          placeItems: "center",
          flexShrink: 0,
          width: 32,
          height: 32,
          borderRadius: theme.custom.borderRadius.md,
          color: colour(theme),
          backgroundColor: alpha(colour(theme), 0.08),
        })}
      >
        <MinimalistIcon name={icon} size="sm" />
      </Box>
      <Box sx={{ minWidth: 0 }}>
        <Typography noWrap sx={{ fontSize: "body2.fontSize", fontWeight: 500 }}>
          {primary}
        </Typography>
        {subtitle && (
          <Typography variant="caption" noWrap component="div">
            {subtitle}
          </Typography>
        )}
      </Box>
    </Box>
  );
}
