/** What several records are worth together, and the shares that it is made of. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ComponentProps } from "react";
import { CategoryStackedBar } from "../charts/category-bar";
import { getContentCardSxNoHover } from "../page/content-card";
import { unlessQuick } from "../page/loading";
import { Amount } from "./amount";
import { insuranceSummaryMetricLabelSx } from "./look";

type Bar = ComponentProps<typeof CategoryStackedBar>;

interface TotalCardProps extends Omit<Bar, "segments" | "totalValue"> {
  label: string;
  /** Missing while nobody knows all that belongs to it; nor are there shares then. */
  total?: number;
  color?: string;
  caption?: string;
  isLoading?: boolean;
  /** Without them there is no bar. */
  segments?: Bar["segments"];
}

export function TotalCard(props: TotalCardProps) {
  const { label, total, color, caption, isLoading, segments, ...bar } = props;
  if (isLoading)
    return (
      <Box sx={[card, { placeItems: "center", alignContent: "center" }]}>
        <CircularProgress size={24} aria-label="Loading" />
      </Box>
    );
  return (
    <Box role="group" aria-label={label} sx={card}>
      <Typography sx={insuranceSummaryMetricLabelSx}>{label}</Typography>
      <Amount
        label={label}
        value={total}
        // Mostly it is known before anybody has read that it isn't.
        sx={[amount, { color }, total === undefined && unlessQuick]}
      />
      {caption && <Typography variant="caption">{caption}</Typography>}
      {segments && total !== undefined && (
        <CategoryStackedBar segments={segments} totalValue={total} sx={{ mt: 1 }} {...bar} />
      )}
    </Box>
  );
}

const card = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  display: "grid",
  gap: 0.5,
  px: 2.5,
  py: 2,
  // As high while its figures are still to come.
  minHeight: 162,
  alignContent: "start",
});

const amount = ({ custom }: Theme) => ({
  fontSize: "1.75rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.3,
});
