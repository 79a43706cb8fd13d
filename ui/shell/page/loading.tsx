import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";

/** In the middle of a page, or of a part of it, until there is something to show. */
export function Loading() {
  return (
    <Box sx={{ display: "grid", placeItems: "center", py: 6 }}>
      <CircularProgress aria-label="Loading" />
    </Box>
  );
}

/** For placeholders: nobody sees them when the answer comes at once. */
export const unlessQuick = {
  "@keyframes appear": { from: { opacity: 0 } },
  animation: "appear 0.2s ease 0.15s backwards",
};

/** For figures that aren't the answer to the last question. Quick answers come before anything fades. */
export const outdated = { opacity: 0.45, transition: "opacity 0.2s ease 0.15s" };
