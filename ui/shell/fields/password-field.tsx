/** A field for a password, which can be made readable while it is typed. */
import IconButton from "@mui/material/IconButton";
import TextField, { type TextFieldProps } from "@mui/material/TextField";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import { MinimalistIcon } from "../icons";
import { FieldEnd } from "./field-end";

type PasswordFieldProps = Omit<TextFieldProps, "type" | "onChange"> & {
  value: string;
  onChange(password: string): void;
  /** The eye shows what a click does, or how the text stands there now. */
  eyeShows?: "action" | "state";
};

export function PasswordField({
  onChange,
  eyeShows = "action",
  autoComplete = "current-password",
  ...field
}: PasswordFieldProps) {
  const [isVisible, setVisible] = useState(false);
  const isOpenEye = eyeShows === "state" ? isVisible : !isVisible;
  const eyeLabel = isVisible ? "Hide password" : "Show password";
  return (
    <TextField
      fullWidth
      autoComplete={autoComplete}
      {...field}
      type={isVisible ? "text" : "password"}
      onChange={(event) => onChange(event.target.value)}
      slotProps={{
        ...field.slotProps,
        input: {
          endAdornment: (
            <FieldEnd>
              {(tabIndex) => (
                <Tooltip title={field.disabled ? "" : eyeLabel}>
                  <IconButton
                    edge="end"
                    disabled={field.disabled}
                    aria-label={eyeLabel}
                    tabIndex={tabIndex}
                    // Whoever has a look at the password goes on typing it.
                    onMouseDown={(event) => event.preventDefault()}
                    onClick={() => setVisible(!isVisible)}
                    sx={{ color: "text.secondary" }}
                  >
                    <MinimalistIcon name={isOpenEye ? "eye" : "eye-off"} size="base" />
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
