/** All schemes at a glance: the larger the tile, the more it is worth; its colour tells the return. */
import Box from "@mui/material/Box";
import { type Theme, useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { memo } from "react";
import type { SchemeGroup } from "../../../../common/records/funds";
import { readableOn } from "../../../shell/charts/texts";
import { Treemap } from "../../../shell/charts/treemap";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { getColorByPercentChange, getIdentifierColors } from "../../../shell/theme/colours";
import { CHART_HEIGHT, UNKNOWN_SCHEME } from "../../fund-texts";
import { AllocationPanel } from "./allocation-panel";
import { allocationRows, shortSchemeName } from "./allocation-rows";
import type { ChartProps } from "./donut-charts";
import { NoChart } from "./no-chart";

/**
 * The identifier falls back to "unknown" just as the cardKey of SchemeDetailsCard does, so that a
 * clicked tile and its card have the same key.
 */
const identify = ({ isin, schemeName }: SchemeGroup) => ({
  identifier: isin || "unknown",
  name: schemeName || UNKNOWN_SCHEME,
});

const NAME_LOOK = { fontSize: 11, fontWeight: 500, y: -6 };
const AMOUNT_LOOK = { fontSize: 15, fontWeight: 500, y: 12 };

/**
 * A click hands over the whole tile, whose name is already shortened. Only the identifier is fit
 * for finding the scheme again.
 */
export const SchemeChartView = memo(({ data, onChartClick }: ChartProps<SchemeGroup>) => {
  const theme = useTheme();
  const { isDataHidden } = usePrivacy();
  // Each tile has two names: a short one to be drawn in little room and the full one for the
  // panel's title. Its colour comes from the return, so schemes that did equally well look alike;
  // the panel's title has a colour of the scheme's own instead.
  const tiles = allocationRows(data, identify, isDataHidden).map((row) => ({
    ...row,
    name: shortSchemeName(row.name),
    fullName: row.name,
    color: getColorByPercentChange(row.percentChange, theme),
  }));
  // Looks at the tiles and not at the data, so schemes that are all worth nothing also end up
  // here, and the legend shows only beneath a chart.
  if (tiles.length === 0) return <NoChart>No scheme data available</NoChart>;
  return (
    <>
      <Treemap
        label="Market value by scheme"
        tiles={tiles}
        height={CHART_HEIGHT}
        nameLook={NAME_LOOK}
        amountLook={AMOUNT_LOOK}
        panel={(tile) => (
          <AllocationPanel
            row={tile}
            title={tile.fullName}
            color={getIdentifierColors(tile.fullName, theme).bright}
          />
        )}
        onChoose={onChartClick && ((tile) => onChartClick(tile))}
      />
      <SchemeChartLegend />
    </>
  );
});

/**
 * Percentages that serve both as text, "-5%" or "+5%", and as input for the colour.
 */
const SWATCHES = [-50, -25, -10, -5, 5, 10, 25, 50];

function SchemeChartLegend() {
  return (
    <Box sx={{ display: "flex", alignItems: "center", justifyContent: "center", gap: 1, mt: 2 }}>
      <Typography variant="caption">Absolute Return:</Typography>
      <Box sx={legend}>
        {SWATCHES.map((percent) => (
          <Box key={percent} component="span" sx={(theme) => swatch(theme, percent)}>
            {percent > 0 && "+"}
            {percent}%
          </Box>
        ))}
      </Box>
    </Box>
  );
}

/**
 * Without forcedColorAdjust, a high-contrast mode would replace the backgrounds, and the legend
 * would explain nothing. Hidden overflow cuts the outer swatches to the rounded corners.
 */
const legend = ({ custom }: Theme) => ({
  display: "flex",
  overflow: "hidden",
  borderRadius: custom.borderRadius.sm,
  forcedColorAdjust: "none",
});

function swatch(theme: Theme, percent: number) {
  // The same function colours the tiles, so the legend follows when its colours change. The text
  // colour is then chosen to suit the fill.
  const fill = getColorByPercentChange(percent, theme);
  return {
    width: 32,
    height: 20,
    display: "grid",
    placeContent: "center",
    fontSize: "0.625rem",
    fontWeight: 500,
    color: readableOn(fill),
    backgroundColor: fill,
  };
}
