/** The outer box of every page: one centred column with room to breathe. */
import Box from "@mui/material/Box";
import type { SxProps, Theme } from "@mui/material/styles";
import type { ReactNode } from "react";
import { LAYOUT_CONFIG } from "../frame/layout";
import { together } from "../theme/together";

export type PageContainerVariant = "standard" | "compact" | "tight";

const PADDING = {
  standard: { px: { xs: 3, sm: 6 }, py: 4 },
  compact: { px: { xs: 2, sm: 4 }, py: 2 },
  tight: { px: { xs: 1, sm: 2 }, py: 1.5 },
};

/** Horizontal by the window's width, vertical always the same; in units of the theme's spacing. */
export function getPageContainerPadding(variant: PageContainerVariant = "standard") {
  return PADDING[variant] ?? PADDING.standard;
}

/** The same column for a part of a page, without the space above and below. */
export function getContentColumnSx(variant: PageContainerVariant = "standard") {
  const { px } = getPageContainerPadding(variant);
  return { width: "100%", maxWidth: LAYOUT_CONFIG.content.maxWidth, mx: "auto", px };
}

interface PageContainerProps {
  children: ReactNode;
  variant?: PageContainerVariant;
  sx?: SxProps<Theme>;
}

export function PageContainer({ children, variant = "standard", sx }: PageContainerProps) {
  const { py } = getPageContainerPadding(variant);
  return <Box sx={together({ ...getContentColumnSx(variant), py }, sx)}>{children}</Box>;
}
