/**
 * Statements of every kind, drawn as PDFs and read back: each comes back exactly as it went in, and a
 * spoilt one is either refused or still adds up. STATEMENT_ROUNDS tries more of them.
 */
import { beforeAll, describe, expect, it } from "vitest";
import type { ParsedStatement } from "../../../common/records/statements";
import { randomStatement, seededChance } from "../../../standins/statements/random-statement";
import { readingOf } from "../../../standins/statements/reading-of";
import { longStatement, smallStatement } from "../../../standins/statements/small-statement";
import type { SampleStatement } from "../../../standins/statements/statement";
import { drawStatement } from "../../../standins/statements/statement-pdf";
import { drawTodaysStatement } from "../../../standins/statements/todays-pdf";
import { useTestPlatform } from "../../platform/test-platform";
import { CasStatementParser } from "./cas-parser";
import { PdfTextExtractor } from "./pdf-text";
import { PdfValidator } from "./pdf-validator";
import { PdfTypeExtractor } from "./statement-type";

const ROUNDS = Number(process.env.STATEMENT_ROUNDS ?? 40);

beforeAll(() => void useTestPlatform({ isPackaged: true }));

async function linesOf(sample: SampleStatement, draw = drawStatement): Promise<string[]> {
  const text = await new PdfTextExtractor().extractText(await draw(sample), "");
  expect(text.error).toBeUndefined();
  return text.lines;
}

async function read(lines: string[]) {
  const { type, category } = await new PdfTypeExtractor().identifyStatementType(lines);
  return new CasStatementParser(lines).processStatement(type, category);
}

describe("a protected statement", () => {
  it("opens with its password only, and gives its folio with all transactions", async () => {
    const bytes = await drawStatement(smallStatement(), "x1");
    const validate = (password: string) => new PdfValidator().validate(bytes, password);
    expect((await validate("")).error).toBe(
      "PDF is password protected. Please provide the password.",
    );
    expect((await validate("y")).error).toBe("Invalid password provided.");
    expect(await validate("x1")).toEqual({ isValid: true, isEncrypted: true });

    const { lines } = await new PdfTextExtractor().extractText(bytes, "x1");
    expect(await read(lines)).toEqual({ success: true, data: readingOf(smallStatement()) });
    const [folio] = readingOf(smallStatement()).mutualFunds[0]!.folios;
    expect(folio!.folioNumber).toBe("1234567/89");
    expect(folio!.transactions.map(({ type }) => type)).toEqual([
      "PURCHASE",
      "STAMP_DUTY",
      "PURCHASE",
      "REDEMPTION",
    ]);
  });

  it("is refused when a closing balance does not follow from the transactions", async () => {
    const lines = await linesOf(smallStatement());
    const spoilt = lines.map((line) =>
      line.replace("Closing Unit Balance: 50.000", "Closing Unit Balance: 51.000"),
    );
    expect(spoilt).not.toEqual(lines);
    expect(await read(spoilt)).toEqual({
      success: false,
      error: "Error parsing mutual fund folios, Please try again with a valid file",
    });
  });
});

it("reads every statement as it was written", async () => {
  for (const count of [0, 1, 1000]) {
    const sample = longStatement(count);
    expect(await read(await linesOf(sample))).toEqual({ success: true, data: readingOf(sample) });
  }
  const manyFundHouses = smallStatement();
  manyFundHouses.folios = Array.from({ length: 45 }, (_, index) => ({
    ...manyFundHouses.folios[0]!,
    fundHouse: `${"ABCDEFGHI"[index % 9]}${"aeiou"[Math.floor(index / 9)]}lpha Mutual Fund`,
    folioNumber: `${1000 + index}/89`,
  }));
  expect(await read(await linesOf(manyFundHouses))).toEqual({
    success: true,
    data: readingOf(manyFundHouses),
  });
  for (let seed = 1; seed <= ROUNDS; seed++) {
    const sample = randomStatement(seed);
    expect(await read(await linesOf(sample)), `seed ${seed}`).toEqual({
      success: true,
      data: readingOf(sample),
    });
    expect(
      await read(await linesOf(sample, drawTodaysStatement)),
      `seed ${seed} in today's layout`,
    ).toEqual({ success: true, data: inTodaysLayout(readingOf(sample)) });
  }
});

it("refuses spoilt statements, or reads them so that they still add up", async () => {
  const outcomes = { read: 0, refused: 0 };
  for (let seed = 1; seed <= Math.ceil(ROUNDS / 10); seed++) {
    const sample = randomStatement(seed);
    for (const folio of sample.folios) {
      folio.isin ||= "INF000A01AA1";
      // In three pieces, it could lose the one with the ISIN, and would look like a scheme without any.
      folio.schemeBreaksAt = undefined;
    }
    const lines = await linesOf(sample);
    for (let round = 0; round < 100; round++) {
      const answer = await read(spoil(lines, seededChance(seed * 1000 + round)));
      if (answer.success) expectToAddUp(answer.data);
      else expect(REFUSALS).toContain(answer.error);
      outcomes[answer.success ? "read" : "refused"]++;
    }
  }
  if (process.env.STATEMENT_ROUNDS) console.log(outcomes);
  expect(Math.min(outcomes.read, outcomes.refused)).toBeGreaterThan(0);
});

it("survives files with spoilt bytes", async () => {
  const whole = await drawStatement(smallStatement(), "x1");
  const outcomes = new Map<string, number>();
  for (let seed = 1; seed <= ROUNDS; seed++) {
    const chance = seededChance(seed);
    const bytes = chance() < 0.2 ? whole.slice(0, chance() * whole.length) : whole.slice();
    for (let count = chance() * 30; count > 0; count--)
      bytes[Math.floor(chance() * bytes.length)] = chance() * 256;
    const validation = await new PdfValidator().validate(bytes, "x1");
    const text = await new PdfTextExtractor().extractText(bytes, "x1");
    const answer = await read(text.lines);
    if (answer.success) expectToAddUp(answer.data);
    const outcome = validation.error ?? text.error ?? (answer.success ? "read" : answer.error);
    expect(["read", "Invalid PDF file", "Invalid password provided.", ...REFUSALS]).toContain(
      outcome,
    );
    outcomes.set(outcome, (outcomes.get(outcome) ?? 0) + 1);
  }
  if (process.env.STATEMENT_ROUNDS) console.log(outcomes);
  expect(outcomes.size).toBeGreaterThan(1);
});

/** There the summary leaves out the fund houses whose units were all sold. */
function inTodaysLayout({ portfolioSummary, ...reading }: ParsedStatement): ParsedStatement {
  const rows = portfolioSummary.rows.filter((row) => row.costValue || row.marketValue);
  return { ...reading, portfolioSummary: { ...portfolioSummary, rows } };
}

const REFUSALS = [
  "Error parsing statement type or period, please try again with a different file",
  "Error parsing portfolio summary, Please try again with a valid file",
  "Error parsing mutual fund folios, Please try again with a valid file",
];

/** Cuts, swaps, repeats or garbles up to four lines. */
function spoil(lines: string[], chance: () => number): string[] {
  const spoilt = [...lines];
  const anywhere = () => Math.floor(chance() * spoilt.length);
  for (let count = Math.ceil(chance() * 4); count > 0; count--) {
    const index = anywhere();
    const line = spoilt[index] ?? "";
    const kind = Math.floor(chance() * 5);
    if (kind === 0) spoilt.splice(index, 1);
    if (kind === 1) spoilt.splice(index, 1 + Math.floor(chance() * 20));
    if (kind === 2) {
      const other = anywhere();
      spoilt[index] = spoilt[other] ?? "";
      spoilt[other] = line;
    }
    if (kind === 3) spoilt.splice(index, 0, line);
    if (kind === 4) {
      const at = Math.floor(chance() * line.length);
      const odd = ["", " ", ".", "7", "(", "Nominee 99999999: X", "\u0000"][
        Math.floor(chance() * 7)
      ];
      spoilt[index] = line.slice(0, at) + odd + line.slice(at + Math.ceil(chance() * 3));
    }
  }
  return spoilt;
}

function expectToAddUp({ mutualFunds, portfolioSummary }: ParsedStatement): void {
  const totals = { cost: 0, market: 0 };
  for (const folio of mutualFunds.flatMap(({ folios }) => folios)) {
    expect(folio.isin).toHaveLength(12);
    const opening = folio.openingUnitBalance.value ?? 0;
    const closing = folio.closingUnitBalance.value ?? 0;
    const sum = folio.transactions.reduce((total, { units }) => total + units, opening);
    const units = Number(sum.toFixed(3));
    expect(Math.abs(units - closing)).toBeLessThan(0.1001);
    const value = folio.totalMarketValue.value ?? 0;
    if (closing) expect(Math.abs(units * (folio.nav.value ?? 0) - value)).toBeLessThan(0.1001);
    totals.cost += folio.totalCostValue.value ?? 0;
    totals.market += value;
  }
  expect(Math.abs(totals.cost - portfolioSummary.totalCostValue)).toBeLessThan(0.1001);
  expect(Math.abs(totals.market - portfolioSummary.totalMarketValue)).toBeLessThan(0.1001);
}
