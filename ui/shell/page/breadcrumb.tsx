/** Where a page lies: the list that it belongs to, and what it shows of it. */
import Box from "@mui/material/Box";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { Link as RouteLink } from "react-router";
import { MinimalistIcon } from "../icons";

/**
 * Draws a link to the list, which the router follows without loading the window anew, then an
 * arrow and the name of the present page, marked as such for screen readers.
 */
interface BreadcrumbProps {
  list: { name: string; path: string };
  children: ReactNode;
}

/**
 * In a narrow place only the last part gives way: `noWrap` cuts it off with an ellipsis, while the
 * arrow may not shrink.
 */
export function Breadcrumb({ list, children }: BreadcrumbProps) {
  return (
    <Box
      component="nav"
      aria-label="Breadcrumb"
      sx={{
        display: "flex",
        alignItems: "center",
        gap: 0.75,
        minWidth: 0,
        color: "text.secondary",
      }}
    >
      <Link component={RouteLink} to={list.path} variant="body2" underline="hover" color="inherit">
        {list.name}
      </Link>
      <MinimalistIcon name="chevron-right" size="sm-xs" style={{ flexShrink: 0 }} />
      <Typography variant="body2" noWrap aria-current="page" sx={{ color: "text.primary" }}>
        {children}
      </Typography>
    </Box>
  );
}
