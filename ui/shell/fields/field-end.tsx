/**
 * The place of a button at a field's end. Tab goes past it to the next field: whatever somebody types at once
 * would be lost on the button. Shift+Tab comes to it from there.
 */
import { useFormControl } from "@mui/material/FormControl";
import InputAdornment from "@mui/material/InputAdornment";
import type { ReactNode } from "react";

interface FieldEndProps {
  /** Gives the button its place among the stops of the Tab key. */
  children(tabIndex: 0 | -1): ReactNode;
}

export function FieldEnd({ children }: FieldEndProps) {
  const isTyping = useFormControl()?.focused;
  return <InputAdornment position="end">{children(isTyping ? -1 : 0)}</InputAdornment>;
}
