/** How the entry of any menu or list looks whose page is open, with words that can be read on its tint. */
import type { Theme } from "@mui/material/styles";

export const selectedEntry = ({ palette, custom }: Theme) => ({
  color: custom.config.colors.readable.primary,
  fontWeight: custom.config.typography.weights.semibold,
  backgroundColor: palette.surface.selected,
});
