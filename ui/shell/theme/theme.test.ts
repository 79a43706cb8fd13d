import { expect, test } from "vitest";
import {
  assignDistinctCategoryChartColors,
  darkenColor,
  getChartColors,
  getColorByAmount,
  getColorByPercentChange,
  getIdentifierColor,
  getIdentifierColors,
} from "./colours";
import { createAppTheme } from "./theme";

const light = createAppTheme("light");
const dark = createAppTheme("dark");

test.each([
  ["abc", 0],
  ["unknown", 0],
  ["", 0],
  [undefined, 0],
  ["Equity", 13],
  ["Debt", 12],
])("%j has colour %d of both palettes", (id, slot) => {
  expect(getIdentifierColor(id, light)).toBe(getChartColors(light)[slot]);
  expect(getIdentifierColor(id, dark)).toBe(getChartColors(dark)[slot]);
});

test("a pale companion goes with an identifier's colour", () => {
  expect(getIdentifierColors("abc", light)).toEqual({ bright: "#2563EB", light: "#6692f1" });
  expect(getIdentifierColors("abc", dark)).toEqual({ bright: "#3B82F6", light: "#234e93" });
  expect(darkenColor("#2563EB", 0.4)).toBe("#163b8d");
});

test("categories of one chart get the distinct colours in the order of their names", () => {
  const palette = getChartColors(light);
  const slots = (names: string[]) =>
    [...assignDistinctCategoryChartColors(names, light)].map(([name, colour]) => [
      name,
      palette.indexOf(colour),
    ]);
  expect(slots([])).toEqual([]);
  expect(slots(["Equity"])).toEqual([["Equity", 13]]);
  expect(slots(["debt", "Equity"])).toEqual([
    ["Equity", 0],
    ["debt", 3],
  ]);
  const ten = slots([..."ABCDEFGHIJ"]).map(([, slot]) => slot);
  expect(ten).toEqual([0, 3, 8, 11, 14, 2, 9, 13, 12, 14]);
});

test.each([
  [30, "#23a37b"],
  [7, "#70e7b8"],
  [0, "#acf4d3"],
  [50, "#047854"],
  [100, "#047854"],
  [-60, "#e04040"],
])("a change of %d %% is %s", (percent, colour) => {
  expect(getColorByPercentChange(percent, light)).toBe(colour);
});

test.each([
  [80, "#06748e"],
  [30, "#0891b2"],
  [20, "#2da2be"],
  [5, "#52b2c9"],
  [0, "transparent"],
])("a share of %d %% is %s", (share, colour) => {
  expect(getColorByAmount(share, 100, light)).toBe(colour);
});

/** On the page, and on the tinted panel that an alert has: the accent at 12.5 %. */
test.each([
  ["light", light],
  ["dark", dark],
] as const)(
  "words in the colours of the %s theme can be read",
  (_, { palette, typography, custom }) => {
    const page = channels(palette.background.default);
    const caption = channels(String(typography.caption.color));
    expect(contrast(caption, page)).toBeGreaterThanOrEqual(4.5);
    for (const status of ["success", "warning", "error", "info"] as const) {
      const words = channels(palette[status].dark);
      const accent = channels(custom.config.colors.accent[status]);
      const panel = page.map(
        (channel, i) => channel + ((accent[i] ?? 0) - channel) * (0x20 / 0xff),
      );
      expect(contrast(words, page), status).toBeGreaterThanOrEqual(4.5);
      expect(contrast(words, panel), `${status} on its panel`).toBeGreaterThanOrEqual(4.5);
    }
  },
);

test.each([
  ["light", light, 0],
  ["dark", dark, 255],
] as const)(
  "the selected entry of a menu can be read in the %s theme",
  (_, { palette, custom }, tint) => {
    const share = Number(palette.surface.selected.match(/[\d.]+(?=\))/));
    const entry = channels(palette.background.default).map((c) => c + (tint - c) * share);
    const words = channels(custom.config.colors.readable.primary);
    expect(contrast(words, entry)).toBeGreaterThanOrEqual(4.5);
  },
);

function channels(colour: string): number[] {
  return [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));
}

/** As the web's accessibility guidelines define it. */
function contrast(one: number[], other: number[]): number {
  const [darker = 0, lighter = 0] = [one, other].map(luminance).sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

function luminance(colour: number[]): number {
  const [red = 0, green = 0, blue = 0] = colour.map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
