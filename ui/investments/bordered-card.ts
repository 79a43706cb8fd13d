/** The look of a card that is one of a list in a dialog. */
import type { Theme } from "@mui/material/styles";

export const borderedCard = ({ palette, custom }: Theme) => ({
  display: "flex",
  alignItems: "flex-start",
  gap: 1,
  p: 1.5,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.md,
  overflowWrap: "anywhere",
});

export const cardTitle = { fontSize: "body1.fontSize", fontWeight: 600, lineHeight: 1.4 };
