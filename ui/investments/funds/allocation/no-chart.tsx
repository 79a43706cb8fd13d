import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { CHART_HEIGHT } from "../../fund-texts";

/** Takes the place of a chart that has nothing to draw. */
export function NoChart({ children }: { children: ReactNode }) {
  return (
    <Box sx={{ height: CHART_HEIGHT, display: "grid", placeContent: "center" }}>
      <Typography variant="body2">{children}</Typography>
    </Box>
  );
}
