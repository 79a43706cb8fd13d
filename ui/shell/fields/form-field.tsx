/**
 * The fields of every dialog. Their label always stays above them, so that the example in an empty
 * field can be read.
 */
import MenuItem from "@mui/material/MenuItem";
import type { SxProps, Theme } from "@mui/material/styles";
import TextField, { type TextFieldProps } from "@mui/material/TextField";
import type { Ref } from "react";
import { MinimalistIcon } from "../icons";
import { together } from "../theme/together";

/** An example of what belongs there, never to be taken for what was typed. */
export const placeholderLook = { fontSize: "0.8125rem", fontWeight: 400, opacity: 0.5 };

export const fieldLook = {
  "& .MuiInputBase-root": { minHeight: 42 },
  "& .MuiInputBase-input": { fontSize: "0.9375rem" },
  "& .MuiInputBase-input::placeholder": placeholderLook,
  "& .MuiFormHelperText-root": { mx: 0.25 },
  "& .MuiSelect-icon": { top: "calc(50% - 9px)", right: 10 },
} as const;

export function FormTextField({ slotProps, sx, ...field }: TextFieldProps) {
  return (
    <TextField
      size="small"
      fullWidth
      autoComplete="off"
      {...field}
      slotProps={{
        ...slotProps,
        inputLabel: { ...slotProps?.inputLabel, shrink: true },
        select: { IconComponent: DownArrow, ...slotProps?.select },
      }}
      sx={together(fieldLook, sx)}
    />
  );
}

/** The kit places it, and turns it while the list is open. */
const DownArrow = ({ className }: { className?: string }) => (
  <MinimalistIcon name="chevron-down" size="base" className={className} />
);

export interface Choice<Value extends string = string> {
  value: Value;
  label: string;
}

interface ChoiceFieldProps<Value extends string> {
  label: string;
  choices: readonly Choice<Value>[];
  /** The empty text while nothing is chosen. A stored one that isn't offered any more still shows. */
  value: Value | "";
  onChange(value: Value): void;
  emptyHint?: string;
  required?: boolean;
  disabled?: boolean;
  inputRef?: Ref<HTMLElement>;
  sx?: SxProps<Theme>;
}

export function ChoiceField<Value extends string>(props: ChoiceFieldProps<Value>) {
  const { choices, value, onChange, emptyHint, ...field } = props;
  const chosen = choices.find((choice) => choice.value === value);
  return (
    <FormTextField
      {...field}
      select
      value={chosen ? value : ""}
      onChange={(event) => onChange(event.target.value as Value)}
      slotProps={{
        select: {
          displayEmpty: true,
          renderValue: () =>
            chosen?.label ?? (value || <span style={placeholderLook}>{emptyHint}</span>),
          MenuProps: { slotProps: { paper: { sx: { maxHeight: 280 } } } },
        },
      }}
    >
      {choices.map(({ value, label }) => (
        <MenuItem key={value} value={value}>
          {label}
        </MenuItem>
      ))}
    </FormTextField>
  );
}
