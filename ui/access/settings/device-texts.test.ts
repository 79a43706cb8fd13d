/*
 * Checks the wording and the icon for a device's platform and times, with blank, oddly spaced and
 * unreadable input among the cases.
 */
import { expect, it } from "vitest";
import {
  formatFirstUsed,
  formatLastSynced,
  formatPlatformLabel,
  platformIconName,
} from "./device-texts";

it.each([
  [" Darwin ", "macOS", "monitor"],
  ["win32", "Windows", "monitor"],
  ["iPhone", "iOS", "smartphone"],
  ["ipad", "ipad", "tablet"],
  ["", "Unknown", "monitor"],
  ["FreeBSD", "FreeBSD", "monitor"],
])("the platform %j", (platform, label, icon) => {
  expect(formatPlatformLabel(platform)).toBe(label);
  expect(platformIconName(platform)).toBe(icon);
});

it("a time that nobody can read is called unknown", () => {
  // First use is written in local time, so 20:00 UTC falls on 6 January only in a zone at least
  // four hours ahead.
  expect(formatFirstUsed("2026-01-05T20:00:00Z")).toBe("First used 6 Jan 2026");
  expect(formatFirstUsed("soon")).toBe("First used: unknown");
  expect(formatLastSynced("")).toBe("Last synced: unknown");
  expect(formatLastSynced(new Date(Date.now() - 300_000).toISOString())).toBe(
    "Last synced 5 minutes ago",
  );
});
