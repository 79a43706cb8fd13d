/*
 * Shows the application's charts with made-up figures, in the states that are hard to lay out: few
 * and many slices, some and hundreds of tiles, and a day's change that rises, falls, stands still
 * or is missing. `Content` arranges the states, while `Ring` and `Tiles` turn bare numbers into
 * what the charts take. Choosing a part of a chart leads back to `Content`, which shows its name
 * in a snackbar. All values are computed from positions, without chance, so the page has the same
 * data each time.
 */
import Box from "@mui/material/Box";
import { useTheme } from "@mui/material/styles";
import { DayChangeLine, DayChangeTooltipRow } from "../../ui/shell/charts/day-change";
import { InsightHeaderPillButton } from "../../ui/shell/charts/header-pill";
import { Panel, PanelRow } from "../../ui/shell/charts/panel";
import { Pie } from "../../ui/shell/charts/pie";
import { Treemap } from "../../ui/shell/charts/treemap";
import { formatIndianNumberShort } from "../../ui/shell/formats/money";
import { useSnackbar } from "../../ui/shell/snackbar";
import { getColorByPercentChange, getIdentifierColors } from "../../ui/shell/theme/colours";
import type { Sample } from "./page";
import { State, States } from "./state";

/**
 * The factor is a hundredth of `previousValue`, so the change in money fits the percentage: 1.234
 * gives about 3,627.
 */
const change = (percentage: number, partial = false) => ({
  valueChange: percentage * 2939.28,
  previousValue: 293_928,
  currentValue: 293_928,
  percentage,
  partial,
});

function Content() {
  const { showSnackbar } = useSnackbar();
  // Asks for no more than a `name`, so that slices, tiles and the heading's button can share it.
  // For a tile that is the shortened name.
  const say = ({ name }: { name: string }) => showSnackbar(name, "info");
  return (
    <>
      <States>
        <State name="Change since the previous close">
          <DayChangeLine dayChange={change(1.234)} />
          <DayChangeLine dayChange={change(-0.42, true)} />
          <DayChangeLine dayChange={change(0)} />
          <DayChangeLine dayChange={null} />
        </State>
        <State name="Link in a heading">
          <Box>
            <InsightHeaderPillButton
              label="Analytics"
              icon="analytics"
              tooltip="View portfolio analytics"
              onClick={() => say({ name: "Analytics" })}
            />
          </Box>
        </State>
      </States>
      <State name="Three slices">
        <Ring values={[52, 36, 12]} onChoose={say} />
      </State>
      <State name="Many slices, some of them small">
        <Ring values={Array.from({ length: 24 }, (_, at) => 40 / (at + 1) ** 1.4)} onChoose={say} />
      </State>
      <State name="Tiles">
        <Tiles count={18} onChoose={say} />
      </State>
      <State name="Hundreds of tiles">
        <Tiles count={300} onChoose={say} />
      </State>
    </>
  );
}

const NAMES = ["Asha Rao", "Equity: Large and mid cap fund", "Debt", "Solution oriented", "Gold"];

interface ChartProps {
  onChoose(part: { name: string }): void;
}

/**
 * The values needn't add up to 100, as the percentages are taken from their sum. The 24 small ones
 * run from 40 down to about 0.47.
 */
function Ring({ values, onChoose }: ChartProps & { values: number[] }) {
  const theme = useTheme();
  const total = values.reduce((sum, value) => sum + value, 0);
  // There are fewer names than slices, so they repeat; the number behind keeps them distinct, as
  // in "Asha Rao 1" and "Asha Rao 6".
  const slices = values.map((value, at) => ({
    name: `${NAMES[at % NAMES.length]} ${at + 1}`,
    value,
    amount: formatIndianNumberShort(value * 1e5),
    percentage: (100 * value) / total,
    color: getIdentifierColors(`slice ${at}`, theme).bright,
  }));
  return (
    <Pie
      label="Ring"
      slices={slices}
      height={400}
      outerShare={0.8}
      onChoose={onChoose}
      panel={({ name, amount }) => (
        <Panel title={name}>
          <PanelRow label="Current Value:">{amount}</PanelRow>
          <DayChangeTooltipRow dayChange={change(1.234)} />
        </Panel>
      )}
    />
  );
}

function Tiles({ count, onChoose }: ChartProps & { count: number }) {
  const theme = useTheme();
  // Sizes fall quickly, from 30 for the first tile to 0.1 for the 300th. Steps of 37 within 120
  // scatter the colours between -50 and 69 percent: the first tiles get -50, -13, 24, 61 and -22,
  // so neighbours in the list differ clearly.
  const tiles = Array.from({ length: count }, (_, at) => ({
    name: `Bluechip Grow ${at + 1}...`,
    fullName: `Bluechip Growth Fund ${at + 1}`,
    value: 30 / (at + 1),
    amount: formatIndianNumberShort(3e6 / (at + 1)),
    color: getColorByPercentChange(((at * 37) % 120) - 50, theme),
  }));
  // The tile carries the shortened name, the panel the full one.
  return (
    <Treemap
      label="Tiles"
      tiles={tiles}
      height={400}
      nameLook={{ fontSize: 11, fontWeight: 500, y: -6 }}
      amountLook={{ fontSize: 15, fontWeight: 500, y: 12 }}
      onChoose={onChoose}
      panel={({ fullName, amount }) => (
        <Panel title={fullName}>
          <PanelRow label="Current Value:">{amount}</PanelRow>
        </Panel>
      )}
    />
  );
}

export const sample: Sample = { title: "Charts", Content };
