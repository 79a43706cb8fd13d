/*
 * Draws the head of a page: the title as its `h1`, an optional subtitle, and the children beside
 * them, which wrap below when the row is narrow.
 */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { PAGE_TITLE_ID } from "../frame/layout";

interface PageHeadingProps {
  title: string;
  /** What the page is for. */
  subtitle?: string;
  /** What can be begun there, at the right. */
  children?: ReactNode;
}

/**
 * `PageGuard` puts the same id on its own headline when it draws instead of the page.
 */
export function PageHeading({ title, subtitle, children }: PageHeadingProps) {
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "flex-start", gap: 2, mb: 3 }}>
      <Box sx={{ flex: "1 1 220px" }}>
        <Typography variant="h2" component="h1" id={PAGE_TITLE_ID}>
          {title}
        </Typography>
        {subtitle && <Typography variant="body2">{subtitle}</Typography>}
      </Box>
      {children}
    </Box>
  );
}
