/*
 * Pins down the texts for file sizes, kinds, shortened names and the root's summary, mostly at the
 * edges where rounding, cutting or a fallback sets in.
 */
import { expect, test } from "vitest";
import {
  formatDocumentsRootSummary,
  formatFileSize,
  formatVaultFileSize,
  truncateFilenameMiddle,
  vaultFileKindLabel,
} from "./file-texts";

// One byte short of a megabyte still counts as KB, and 1023.999 rounds up to "1024.0". No unit
// lies above MB.
test.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [1536, "1.5 KB"],
  [1_048_575, "1024.0 KB"],
  [1_048_576, "1.00 MB"],
  [5 * 1024 ** 3, "5120.00 MB"],
])("%d bytes are %s", (bytes, text) => {
  expect(formatVaultFileSize(bytes)).toBe(text);
  // Zero is the one size here on which the two functions differ.
  expect(formatFileSize(bytes)).toBe(bytes ? text : "Unknown size");
});

// Known types are looked up whole, so a charset misses "TXT" and leaves the subtype, "PLAIN".
test.each([
  [" Application/PDF ", "PDF"],
  ["image/jpeg", "JPG"],
  ["text/plain", "TXT"],
  ["text/plain; charset=utf-8", "PLAIN"],
  ["application/ld+json", "LD"],
  ["application/octet-stream", "OCTET-STRE"],
  ["", "FILE"],
  ["pdf", "FILE"],
])("a file of type %j is a %s", (type, label) => {
  expect(vaultFileKindLabel(type)).toBe(label);
});

// In the first row 30 - 4 for ".pdf" - 3 dots leaves 23: 11 letters from the front, 12 from the
// end. In the last the ending alone is longer than 12, so no letter of the stem stays and the
// result exceeds the limit.
test.each([
  ["household_insurance_policy_schedule.pdf", 30, "household_i...icy_schedule.pdf"],
  ["exactly_thirty_characters_.pdf", 30, "exactly_thirty_characters_.pdf"],
  ["a_name_of_32_letters_without_dot", 30, "a_name_of_32_...rs_without_dot"],
  ["backup.of-everything", 12, "....of-everything"],
])("%s has %d characters as %s", (name, length, short) => {
  expect(truncateFilenameMiddle(name, length)).toBe(short);
});

test("the root says what it holds", () => {
  expect(formatDocumentsRootSummary(0, 1)).toBe("0 folders · 1 document");
  expect(formatDocumentsRootSummary(1, 2)).toBe("1 folder · 2 documents");
});
