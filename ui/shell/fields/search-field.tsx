/** Narrows a list by what is typed. Escape and a button empty it. */
import IconButton from "@mui/material/IconButton";
import InputAdornment from "@mui/material/InputAdornment";
import type { SxProps, Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { useRef } from "react";
import { MinimalistIcon } from "../icons";
import { FieldEnd } from "./field-end";
import { FormTextField } from "./form-field";

interface SearchFieldProps {
  /** What is searched: "Search credentials". */
  label: string;
  /** In the empty field, if it isn't the label. */
  placeholder?: string;
  value: string;
  onChange(text: string): void;
  disabled?: boolean;
  sx?: SxProps<Theme>;
}

export function SearchField({
  label,
  placeholder = `${label}…`,
  value,
  onChange,
  ...field
}: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <FormTextField
      {...field}
      inputRef={input}
      placeholder={placeholder}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || !value) return;
        // The dialog around it would close.
        event.stopPropagation();
        onChange("");
      }}
      slotProps={{
        htmlInput: { "aria-label": label },
        input: {
          startAdornment: (
            <InputAdornment position="start">
              <MinimalistIcon name="search" size="sm" />
            </InputAdornment>
          ),
          endAdornment: value && (
            <FieldEnd>
              {(tabIndex) => (
                <Tooltip title="Clear search">
                  <IconButton
                    size="small"
                    edge="end"
                    tabIndex={tabIndex}
                    onClick={() => {
                      onChange("");
                      input.current?.focus();
                    }}
                  >
                    <MinimalistIcon name="x" size="sm" />
                  </IconButton>
                </Tooltip>
              )}
            </FieldEnd>
          ),
        },
      }}
    />
  );
}
