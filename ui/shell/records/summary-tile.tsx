/** The figures above a page's records, side by side. */
import Box from "@mui/material/Box";
import Skeleton from "@mui/material/Skeleton";
import type { SxProps, Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { Children, type ReactNode } from "react";
import { getContentCardSxNoHover } from "../page/content-card";
import { together } from "../theme/together";
import { insuranceSummaryMetricLabelSx, insuranceSummaryMetricValueSx } from "./look";

/** As many side by side as there is room for, and never one alone on its line. */
export function SummaryTiles({ children }: { children: ReactNode }) {
  return (
    <Box sx={{ containerType: "inline-size" }}>
      <Box sx={Children.count(children) === 3 ? threeWide : fourWide}>{children}</Box>
    </Box>
  );
}

interface SummaryTileProps {
  label: string;
  /** "—" when it can't be known. */
  value: ReactNode;
  caption?: ReactNode;
  /** The lines that usually stand below the value, so that nothing moves when they come. */
  lines?: 1 | 2;
  isLoading: boolean;
}

export function SummaryTile({ label, value, caption, lines = 1, isLoading }: SummaryTileProps) {
  const placeholder = <Skeleton width="40%" />;
  return (
    <Box role="group" aria-label={label} sx={tile}>
      <Typography sx={insuranceSummaryMetricLabelSx}>{label}</Typography>
      {isLoading ? <Skeleton width="60%" sx={insuranceSummaryMetricValueSx} /> : value}
      {(isLoading || caption) && (
        <Typography variant="caption" component="div">
          {isLoading ? placeholder : caption}
          {isLoading && lines === 2 && placeholder}
        </Typography>
      )}
    </Box>
  );
}

/** For a value that is words or a number. */
export function TileValue({ children, sx }: { children: ReactNode; sx?: SxProps<Theme> }) {
  return <Typography sx={together(insuranceSummaryMetricValueSx, sx)}>{children}</Typography>;
}

const oneWide = { display: "grid", gridAutoRows: "1fr", gap: 2, gridTemplateColumns: "1fr" };

const threeWide = {
  ...oneWide,
  "@container (min-width: 560px)": { gridTemplateColumns: "repeat(3, 1fr)" },
};

const fourWide = {
  ...oneWide,
  "@container (min-width: 420px)": { gridTemplateColumns: "1fr 1fr" },
  "@container (min-width: 860px)": { gridTemplateColumns: "repeat(4, 1fr)" },
};

const tile = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  p: 2,
  minWidth: 0,
  display: "grid",
  alignContent: "start",
  gap: 0.5,
});
