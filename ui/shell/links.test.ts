import { expect, test } from "vitest";
import { buildMailtoFallback } from "./links";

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
