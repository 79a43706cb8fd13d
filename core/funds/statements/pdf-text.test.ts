import { truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import PDFDocument from "pdfkit";
import { beforeAll, describe, expect, it } from "vitest";
import { smallStatement } from "../../../standins/statements/small-statement";
import { drawStatement } from "../../../standins/statements/statement-pdf";
import { freshFolder, useTestPlatform } from "../../platform/test-platform";
import { PdfTextExtractor } from "./pdf-text";
import { PdfValidator, readPdfFile } from "./pdf-validator";
import { PdfTypeExtractor } from "./statement-type";
import { growthOf } from "./test-growth";

beforeAll(() => void useTestPlatform({ isPackaged: true }));

describe("lines of a page", () => {
  type Piece = [text: string, x: number, y: number, width?: number];
  const linesOf = (pieces: Piece[]) =>
    new PdfTextExtractor()
      .processTextContent(
        pieces.map(([str, x, y, width = 10]) => ({ str, width, transform: [1, 0, 0, 1, x, y] })),
      )
      .split("\n");

  it("hold what stands at the same height, give or take two units", () => {
    expect(
      linesOf([
        ["a", 0, 100],
        ["b", 30, 102],
      ]),
    ).toEqual(["a b"]);
    expect(
      linesOf([
        ["a", 0, 100],
        ["b", 30, 102.01],
      ]),
    ).toEqual(["b", "a"]);
    // The last one is nearer to the line at 103, and still belongs to the older one.
    expect(
      linesOf([
        ["a", 0, 100],
        ["b", 30, 101.5],
        ["c", 60, 103],
        ["d", 90, 102],
      ]),
    ).toEqual(["c", "a b d"]);
    expect(linesOf([])).toEqual([""]);
  });

  it("have a blank where a gap is wider than what follows", () => {
    expect(
      linesOf([
        ["one", 10, 5, 20],
        ["two", 31, 5, 10],
      ]),
    ).toEqual(["onetwo"]);
    expect(
      linesOf([
        ["two", 45, 5, 10],
        ["one", 10, 5, 20],
      ]),
    ).toEqual(["one two"]);
  });

  it("are there on a page that lies on its side", async () => {
    const document = new PDFDocument();
    document.rotate(90, { origin: [100, 100] }).text("Folio No: 777", 100, 100);
    document.end();
    const { lines } = await new PdfTextExtractor().extractText(await buffer(document), "");
    expect(lines).toContain("Folio No: 777");
  });

  it("take no longer for a page with a line at every height", () => {
    const growth = growthOf(50_000, (length) => {
      const pieces = Array.from({ length }, (_, index): Piece => ["x", 0, index * 3]);
      expect(linesOf(pieces)).toHaveLength(length);
    });
    expect(growth).toBeLessThan(5);
  });
});

describe("files", () => {
  const path = join(freshFolder(), "statement.pdf");

  it("are refused above 100 MB before they are read", async () => {
    writeFileSync(path, await drawStatement(smallStatement()));
    expect((await readPdfFile(path)).byteLength).toBeGreaterThan(1000);
    truncateSync(path, 100 * 1024 * 1024 + 1);
    await expect(readPdfFile(path)).rejects.toThrow("Invalid PDF file");
    await expect(readPdfFile(tmpdir())).rejects.toThrow("Invalid PDF file");
  });

  it("are refused when they are no PDF, and open with a needless password", async () => {
    const validator = new PdfValidator();
    for (const bytes of [new Uint8Array(), Buffer.from("no statement at all")])
      expect(await validator.validate(bytes, "x1")).toEqual({
        isValid: false,
        isEncrypted: false,
        error: "Invalid PDF file",
      });
    const open = await drawStatement(smallStatement());
    expect(await validator.validate(open, "x1")).toEqual({ isValid: true, isEncrypted: false });
    expect((await new PdfTextExtractor().extractText(open, "x1")).success).toBe(true);
    // The caller's bytes stay usable.
    expect(open.byteLength).toBeGreaterThan(1000);
  });
});

it.each([
  ["by CAMS and KFintech\nConsolidated\nAccount Statement", true, "CAMSKFINTECH", "CONSOLIDATED"],
  ["by CAMS\nand KFintech", false, "UNKNOWN", "UNKNOWN"],
  ["KFINTECH and cams and kfintech", true, "CAMSKFINTECH", "UNKNOWN"],
])("recognises the statement in %j", async (text, success, type, category) => {
  const found = await new PdfTypeExtractor().identifyStatementType(text.split("\n"));
  expect(found).toMatchObject({ success, type, category });
  expect(found.error).toBe(
    success ? undefined : "Invalid statement type, please try again with a different file",
  );
});
