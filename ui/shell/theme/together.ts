import type { SxProps, Theme } from "@mui/material/styles";

/** The look of a control, and what its user adds to it: what comes later wins. */
export function together(...looks: (SxProps<Theme> | false | undefined)[]): SxProps<Theme> {
  return looks.flat() as SxProps<Theme>;
}
