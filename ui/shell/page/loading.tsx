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
