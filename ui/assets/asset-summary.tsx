/** What several assets are worth together, and what that is made of. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ComponentProps } from "react";
import { counted } from "../../common/text";
import { CategoryStackedBar } from "../shell/charts/category-bar";
import { getContentCardSxNoHover } from "../shell/page/content-card";
import { Amount } from "../shell/records/amount";
import { insuranceSummaryMetricLabelSx } from "../shell/records/look";
import { sumCurrentValue, type Valued } from "./asset-types";

type Bar = ComponentProps<typeof CategoryStackedBar>;

interface AssetSummaryProps extends Omit<Bar, "segments" | "totalValue"> {
  label: string;
  /** Missing while nobody knows all of them. */
  assets?: readonly Valued[];
  /** One of them, and many. */
  called: [one: string, many?: string];
  isLoading?: boolean;
  /** What the total is made of; without them there is no bar. */
  segments?: Bar["segments"];
}

export function AssetSummary(props: AssetSummaryProps) {
  const { label, assets, called, isLoading, segments, ...bar } = props;
  const worth = assets && sumCurrentValue(assets);
  if (isLoading)
    return (
      <Box sx={[card, { placeItems: "center", alignContent: "center" }]}>
        <CircularProgress size={24} aria-label="Loading" />
      </Box>
    );
  return (
    <Box role="group" aria-label={label} sx={card}>
      <Typography sx={insuranceSummaryMetricLabelSx}>{label}</Typography>
      <Amount label={label} value={worth} sx={total} />
      {assets && (
        <>
          <Typography variant="caption">From {counted(assets.length, ...called)}</Typography>
          {segments && (
            <CategoryStackedBar segments={segments} totalValue={worth} sx={{ mt: 1 }} {...bar} />
          )}
        </>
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
  minHeight: 138,
  alignContent: "start",
});

const total = ({ custom }: Theme) => ({
  fontSize: "1.75rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.3,
});
