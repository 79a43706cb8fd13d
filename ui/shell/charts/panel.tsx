/** What a chart tells about one of its parts, beside the pointer. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";

interface PanelProps {
  title: ReactNode;
  /**
   * Left out, the title takes the colour of its surroundings.
   */
  titleColor?: string;
  maxWidth?: number;
  children: ReactNode;
}

/**
 * The shared look comes first and the width is added to it. Its minimum of 200 pixels still holds,
 * so a smaller `maxWidth` has no effect.
 */
export function Panel({ title, titleColor, maxWidth = 300, children }: PanelProps) {
  return (
    <Box sx={[panelLook, { maxWidth, display: "grid", gap: 0.5 }]}>
      <Typography sx={{ fontSize: "body2.fontSize", fontWeight: 700, color: titleColor, mb: 0.25 }}>
        {title}
      </Typography>
      {children}
    </Box>
  );
}

interface PanelRowProps {
  label: string;
  /** A name of the theme's colours. */
  color?: string;
  children: ReactNode;
}

/**
 * The content sits in a div because it may hold block elements, as the day change line does, which
 * don't belong in a caption's default span.
 */
export function PanelRow({ label, color = "text.primary", children }: PanelRowProps) {
  return (
    <Box sx={{ display: "flex", justifyContent: "space-between", alignItems: "center", gap: 2 }}>
      <Typography variant="caption">{label}</Typography>
      <Typography variant="caption" component="div" sx={[figure, { color }]}>
        {children}
      </Typography>
    </Box>
  );
}

const figure = {
  display: "flex",
  alignItems: "center",
  gap: 0.5,
  fontWeight: 500,
  fontVariantNumeric: "tabular-nums",
};

/**
 * Shared with the tooltip of the category bar, so a change here shows in both.
 */
export const panelLook = ({ palette, shadows, custom }: Theme) => ({
  minWidth: 200,
  p: 1.5,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.md,
  backgroundColor: palette.background.paper,
  boxShadow: shadows[4],
});
