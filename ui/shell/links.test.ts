import { afterEach, expect, test, vi } from "vitest";
import { buildMailtoFallback, openExternal } from "./links";

afterEach(() => vi.unstubAllGlobals());

test("a mail to support arrives with its words as they were written", () => {
  const link = new URL(buildMailtoFallback("Sync & backup", "2 + 2\nis 5", "asha@example.com"));
  const fields = link.search
    .slice(1)
    .split("&")
    .map((field) => field.split("=").map(decodeURIComponent));
  expect(link.protocol).toBe("mailto:");
  expect(fields).toEqual([
    ["subject", "Sync & backup"],
    ["body", "2 + 2\r\nis 5\r\n\r\n—\r\nReply to: asha@example.com"],
  ]);
  expect(buildMailtoFallback("", "", "")).toMatch(/\?$/);
});

test.each([
  ["opened", async () => ({ success: true }), 0],
  ["could not open", async () => ({ success: false, error: "No browser found" }), 1],
  ["never got", () => Promise.reject(new Error("The core is gone")), 1],
])("a page that the application %s is opened another way %i times", async (_, answer, times) => {
  const open = vi.fn();
  vi.stubGlobal("window", { open });
  vi.stubGlobal("zelvanti", { api: { background: { openExternal: answer } } });
  await openExternal("https://example.com");
  expect(open).toHaveBeenCalledTimes(times);
});
