/** How a device of the household reads in a list: its system, and when it was last heard of. */
import { format, isValid } from "date-fns";
import { formatTimeAgo, parseUtcTimestamp } from "../../shell/formats/dates";
import type { IconName } from "../../shell/icons";

/**
 * Keys are lower case because the lookup lowers the name first; a key with a capital would never
 * be found.
 */
const PLATFORM_LABELS: Record<string, string> = {
  "": "Unknown",
  unknown: "Unknown",
  darwin: "macOS",
  macos: "macOS",
  mac: "macOS",
  win32: "Windows",
  windows: "Windows",
  linux: "Linux",
  ios: "iOS",
  iphone: "iOS",
  android: "Android",
};

export function formatPlatformLabel(platform: string): string {
  return PLATFORM_LABELS[platform.trim().toLowerCase()] ?? platform.trim();
}

export function platformIconName(platform: string): IconName {
  const name = platform.trim().toLowerCase();
  // "phone" may stand anywhere in the name, as in "iphone", while "ios" and "android" must be the
  // whole of it.
  if (/^(ios|android)$|phone/.test(name)) return "smartphone";
  return /^ipad$|tablet/.test(name) ? "tablet" : "monitor";
}

/** Nothing for what has never been synced. */
export function formatLastSynced(time: string | null): string {
  if (time === null) return "Never synced";
  return readMoment(time) ? `Last synced ${formatTimeAgo(time)}` : "Last synced: unknown";
}

export function formatFirstUsed(time: string): string {
  const date = readMoment(time);
  return date ? `First used ${format(date, "d MMM yyyy")}` : "First used: unknown";
}

/**
 * Turns both kinds of failure, null and an invalid Date, into null. Without the second check
 * format would throw a RangeError on an invalid date and take the list down with it.
 */
function readMoment(time: string): Date | null {
  const date = parseUtcTimestamp(time);
  return date && isValid(date) ? date : null;
}
