/** What stands there until the first figures have come: as large as they are, and quiet. */
import Box from "@mui/material/Box";
import Skeleton from "@mui/material/Skeleton";
import type { ReactNode } from "react";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { unlessQuick } from "../../shell/page/loading";
import { CHART_HEIGHT } from "../fund-texts";

/** `children` stand for the summary. */
export function PagePlaceholder({ children }: { children: ReactNode }) {
  return (
    <Box role="status" aria-label="Loading" sx={[unlessQuick, { display: "grid", gap: 3 }]}>
      <Box sx={[getContentCardSxNoHover, { p: 2 }]}>{children}</Box>
      <Box sx={[getContentCardSxNoHover, { p: 2 }]}>
        <Skeleton width={320} height={32} sx={{ mb: 4 }} />
        <ChartPlaceholder />
      </Box>
    </Box>
  );
}

/** Of a chart under its heading. */
export function ChartPlaceholder() {
  return (
    <Box sx={{ height: CHART_HEIGHT + 44 }}>
      <Skeleton width={180} sx={{ fontSize: "1rem" }} />
      <Skeleton variant="circular" width={300} height={300} sx={ring} />
    </Box>
  );
}

const ring = {
  mx: "auto",
  mt: 3,
  maskImage: "radial-gradient(closest-side, transparent 37%, black 38%)",
};
