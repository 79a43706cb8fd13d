/** The look of the title bar's buttons that carry words. */
import type { Theme } from "@mui/material/styles";

export const titleBarButton = ({ palette, typography, custom }: Theme) => ({
  height: 32,
  px: 1,
  gap: 0.75,
  whiteSpace: "nowrap",
  borderRadius: custom.borderRadius.md,
  fontFamily: typography.fontFamily,
  fontSize: typography.body2.fontSize,
  fontWeight: typography.fontWeightMedium,
  "&:hover": { backgroundColor: palette.surface.hover },
});
