/**
 * Colours that follow from data: a lasting one for each fund, scheme or category, distinct ones for a
 * set of categories, and warm or cool ones for gains, losses and shares.
 */
import type { Theme } from "@mui/material/styles";
import { logger } from "../bridge/logger";

type Channels = [red: number, green: number, blue: number];

function toChannels(colour: string): Channels {
  const digits = colour.replace("#", "");
  return [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16)) as Channels;
}

function changeChannels(colour: string, change: (channel: number) => number): string {
  const pairs = toChannels(colour).map((channel) => change(channel).toString(16).padStart(2, "0"));
  return `#${pairs.join("")}`;
}

export const colorUtils = {
  lighten: (colour: string, factor: number) =>
    changeChannels(colour, (c) => Math.min(255, Math.round(c + (255 - c) * factor))),
  darken: (colour: string, factor: number) =>
    changeChannels(colour, (c) => Math.max(0, Math.round(c * (1 - factor)))),
};

/** Rounds down, so it can come out one step darker than `darken`. */
export function darkenColor(colour: string, factor: number): string {
  return changeChannels(colour, (c) => Math.max(0, Math.floor(c * (1 - factor))));
}

export function isLightColor(colour: string): boolean {
  const [red, green, blue] = toChannels(colour);
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255 > 0.6;
}

export function getChartColors(theme: Theme): string[] {
  return theme.custom.config.colors.chart.neutral;
}

/** For charts. Words and figures take the darker shades that `formats/money` names. */
export function getReturnColor(value: number, { palette }: Theme): string {
  if (value > 0) return palette.success.main;
  return value < 0 ? palette.error.main : palette.text.secondary;
}

const GREY = { bright: "#6B7280", light: "#9CA3AF" };

/** The same name has the same colour everywhere and at every start. */
export function getIdentifierColor(id: unknown, theme: Theme | null | undefined): string {
  if (!theme) {
    logger.warn("Identifier colour asked for without a theme");
    return GREY.bright;
  }
  const palette = getChartColors(theme);
  return palette[slotOf(id, palette.length)] ?? GREY.bright;
}

export function getIdentifierColors(id: unknown, theme: Theme | null | undefined) {
  const bright = getIdentifierColor(id, theme);
  if (!theme) return GREY;
  const isDark = theme.palette.mode === "dark";
  return { bright, light: isDark ? darkenColor(bright, 0.4) : colorUtils.lighten(bright, 0.3) };
}

export const getCategoryChartColor = getIdentifierColor;

/**
 * Two running sums over the characters, mixed at the end. Both grow past 32 bits in between and are
 * cut only where written here: a change would give every known name a new colour.
 */
function slotOf(id: unknown, slots: number): number {
  const name = typeof id === "string" && id ? id : "unknown";
  let first = 0;
  let second = 2166136261;
  for (let i = 0; i < name.length; i++) {
    const unit = name.charCodeAt(i);
    first = (first << 5) + first + unit;
    second = (second ^ unit) * 16777619;
  }
  return Math.abs(first ^ second) % slots;
}

/** Neighbours in this order are easy to tell apart. */
const DISTINCT_CHART_SLOT_INDICES = [0, 3, 8, 11, 14, 2, 9, 13];

/** Gives the names of one chart colours that differ from each other. */
export function assignDistinctCategoryChartColors(
  names: readonly string[],
  theme: Theme,
): Map<string, string> {
  const sorted = [...names].sort();
  const palette = getChartColors(theme);
  const lastSlot = palette.length - 1;
  const colourAt = (name: string, position: number) => {
    if (sorted.length === 1) return getCategoryChartColor(name, theme);
    const spread = Math.round((position * lastSlot) / (sorted.length - 1));
    const slot = DISTINCT_CHART_SLOT_INDICES[position] ?? spread;
    return palette[slot] ?? getCategoryChartColor(name, theme);
  };
  return new Map(sorted.map((name, position) => [name, colourAt(name, position)]));
}

/** A percentage falls into the first band that it exceeds; the shade is a place in the chart list. */
const HEAT_BANDS = [
  { from: 50, to: 100, shade: 0 },
  { from: 25, to: 50, shade: 0 },
  { from: 10, to: 25, shade: 1 },
  { from: 5, to: 10, shade: 2 },
  { from: 0, to: 5, shade: 3 },
] as const;

/** Green for gains and red for losses, the deeper the greater. */
export function getColorByPercentChange(percent: number, theme: Theme): string {
  const { success, error } = theme.custom.config.colors.chart;
  const size = Math.abs(percent);
  const band = HEAT_BANDS.find(({ from }) => size > from) ?? HEAT_BANDS[4];
  const shade = (percent >= 0 ? success : error)[band.shade] ?? GREY.bright;
  const within = Math.min((size - band.from) / (band.to - band.from), 1);
  // Light shades take less of a change, or they would lose their place among the others.
  const adjustment = (0.2 - within * 0.4) * (isLightColor(shade) ? 0.3 : 1);
  return adjustment > 0
    ? colorUtils.lighten(shade, adjustment)
    : colorUtils.darken(shade, -adjustment);
}

/** The greater the share of the total, the darker. */
export function getColorByAmount(amount: number, total: number, theme: Theme): string {
  if (amount === 0 || total === 0) return "transparent";
  const share = Math.min((amount / total) * 100, 100);
  const colour = theme.palette.info.main;
  if (share > 75) return colorUtils.darken(colour, 0.2);
  if (share > 50) return colorUtils.darken(colour, 0.1);
  if (share > 25) return colour.toLowerCase();
  return colorUtils.lighten(colour, share > 10 ? 0.15 : 0.3);
}
