/** How a yearly return is told wherever holdings show their figures: one of exactly 0 isn't a missing one. */
import { ThemeProvider } from "@mui/material/styles";
import type { ReactElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import type { AccountGroup, XirrMeta } from "../../../common/records/funds";
import { PrivacyProvider } from "../../shell/privacy/privacy-provider";
import { createAppTheme } from "../../shell/theme/theme";
import { AllocationPanel } from "./allocation/allocation-panel";
import { allocationRows } from "./allocation/allocation-rows";
import { HoldingsMetrics } from "./metrics";

/**
 * The same theme renders the elements and supplies the expected colours, so each row compares
 * against the palette itself and not against copied colour codes.
 */
const theme = createAppTheme("light");
const { success, text } = theme.palette;

/** Of units from before the first statement, without a purchase since. */
const INVENTED: XirrMeta = {
  cashFlowStartDate: "2024-02-29",
  cashFlowEndDate: "2024-03-01",
  hasAnyFolioWithOpeningBalance: true,
  isInvented: true,
};

/**
 * `isZeroXirrNeutral` decides the colour of a 0 here: `success.dark` without it, `text.primary`
 * with it, as the first two rows of the table expect.
 */
const metrics = (xirr: number | null, isZeroXirrNeutral = false, xirrMeta?: XirrMeta) => (
  <HoldingsMetrics
    figures={{ xirr, xirrMeta, dayChange: null }}
    size="small"
    isZeroXirrNeutral={isZeroXirrNeutral}
  />
);

/**
 * Goes through `allocationRows`, so that the step from a group to a row is tested along with the
 * panel. The group carries only the fields set here, hence the cast.
 */
const panel = (xirr: number | null, xirrMeta?: XirrMeta) => {
  const unrealized = { currentMarketValue: 1, totalInvestedValue: 1, totalGainLoss: 0 };
  const group = { unrealized: { ...unrealized, totalGainLossPercentage: 5 }, xirr, xirrMeta };
  const names = { identifier: "1", name: "Asha Rao" };
  const [row] = allocationRows([group as AccountGroup], () => names, false);
  return <AllocationPanel row={row!} title="Asha Rao" color="#2563EB" />;
};

/** The text after the label "XIRR", and its colour. */
function yearlyReturnIn(element: ReactElement) {
  const page = renderToStaticMarkup(
    <ThemeProvider theme={theme}>
      <PrivacyProvider>{element}</PrivacyProvider>
    </ThemeProvider>,
  );
  // Cuts at the label, with or without its colon, and keeps what follows it up to the next such
  // label, if there is one.
  const [, after = ""] = page.split(/>XIRR:?</);
  // Takes the first element after the label that has a `css-` class and text directly inside it.
  // When nothing fits, both parts are undefined and the comparison fails instead of throwing.
  const [, look, value] = /class="[^"]*(css-[\w-]+)"[^>]*>([^<]+)</.exec(after) ?? [];
  // Looks through the whole page, because the style rule may stand before the label.
  const [, rule = ""] = new RegExp(`\\.${look}\\{([^}]*)\\}`).exec(page) ?? [];
  // The last one counts.
  return [
    value,
    rule
      .match(/(?<![\w-])color:[^;]+/g)
      ?.at(-1)
      ?.slice("color:".length),
  ];
}

// Zero, null and invented are told apart: 0 reads "0.00%", null reads "N/A", and a 0 whose
// `isInvented` is true reads "N/A" in the colour of a missing one.
test.each([
  ["among the figures", metrics(0), "0.00%", success.dark],
  ["among a folio's figures", metrics(0, true), "0.00%", text.primary],
  ["beside a chart", panel(0), "0.00%", text.secondary],
  ["missing, among the figures", metrics(null), "N/A", text.primary],
  ["missing, beside a chart", panel(null), "N/A", text.secondary],
  ["invented, among the figures", metrics(0, false, INVENTED), "N/A", text.primary],
  ["invented, beside a chart", panel(0, INVENTED), "N/A", text.secondary],
])("%s", (_place, element, value, color) => {
  expect(yearlyReturnIn(element)).toEqual([value, color]);
});
