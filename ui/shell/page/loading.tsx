import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import type { ReactNode } from "react";

/** In the middle of a page, or of a part of it, until there is something to show. */
export function Loading() {
  return (
    <Box sx={{ display: "grid", placeItems: "center", py: 6 }}>
      <CircularProgress aria-label="Loading" />
    </Box>
  );
}

/** For all that says that something is still to come: nobody sees it when the answer comes at once. */
export const unlessQuick = {
  "@keyframes appear": { from: { opacity: 0 } },
  animation: "appear 0.2s ease 0.15s backwards",
};

/** For what stands in a sentence until the answer does. */
export function Meanwhile({ children }: { children: ReactNode }) {
  return (
    <Box component="span" sx={unlessQuick}>
      {children}
    </Box>
  );
}

/** For figures that aren't the answer to the last question. Quick answers come before anything fades. */
export const outdated = { opacity: 0.45, transition: "opacity 0.2s ease 0.15s" };
