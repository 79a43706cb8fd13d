/*
 * Styles computed from the theme: a rounded outline, and a table frame built on it that scrolls
 * sideways and drops the last row's border, which would double the outline.
 */
import type { Theme } from "@mui/material/styles";

export const outlined = ({ palette, custom }: Theme) => ({
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
});

export const tableFrame = (theme: Theme) => ({
  ...outlined(theme),
  overflowX: "auto",
  "& tbody tr:last-child td": { borderBottom: 0 },
});
