/**
 * Reading a statement of 10,000 transactions, against what the PDF library needs to give its text,
 * and against the memory that the text and the result take by themselves.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { CasStatementParser } from "../../core/funds/statements/cas-parser";
import { withPdf } from "../../core/funds/statements/pdf-document";
import { PdfTextExtractor } from "../../core/funds/statements/pdf-text";
import { PdfValidator } from "../../core/funds/statements/pdf-validator";
import { PdfTypeExtractor } from "../../core/funds/statements/statement-type";
import { useTestPlatform } from "../../core/platform/test-platform";
import { longStatement } from "../../standins/statements/small-statement";
import { drawStatement } from "../../standins/statements/statement-pdf";
import { type Measurement, median } from "../measurement";

const ROUNDS = 7;
const PASSWORD = "x1";

export async function measure(): Promise<Measurement[]> {
  // An installed application writes no debug files.
  useTestPlatform({ isPackaged: true });
  const bytes = await drawStatement(longStatement(10_000), PASSWORD);
  return [await measureTime(bytes), await measureMemory(bytes)];
}

async function measureTime(bytes: Uint8Array): Promise<Measurement> {
  const floor: number[] = [];
  const ours: number[] = [];
  // Taken in turns, so that a busy machine slows both alike.
  for (let round = 0; round < ROUNDS; round++) {
    floor.push(await time(() => extractOnly(bytes)));
    ours.push(await time(() => readStatement(bytes)));
  }
  const ratio = median(ours) / median(floor);
  return { name: "10,000 transactions, against the bare text of the PDF", ratio, aim: 1.2 };
}

async function measureMemory(bytes: Uint8Array): Promise<Measurement> {
  const before = await heldMemory();
  const reading = await readStatement(bytes);
  const withReading = await heldMemory();
  const copy = structuredClone(reading);
  const withCopy = await heldMemory();
  if (copy.lines.length !== reading.lines.length) throw new Error("The copy is incomplete");
  return {
    name: "memory held after reading, against the text and the result",
    ratio: (withReading - before) / (withCopy - withReading),
    aim: 1.2,
  };
}

async function readStatement(bytes: Uint8Array) {
  const { isValid } = await new PdfValidator().validate(bytes, PASSWORD);
  const { lines } = await new PdfTextExtractor().extractText(bytes, PASSWORD);
  const { type, category } = await new PdfTypeExtractor().identifyStatementType(lines);
  const answer = new CasStatementParser(lines).processStatement(type, category);
  if (!isValid || !answer.success) throw new Error("The statement could not be read");
  return { lines, data: answer.data };
}

function extractOnly(bytes: Uint8Array): Promise<void> {
  return withPdf(bytes, PASSWORD, async ({ document }) => {
    for (let number = 1; number <= document.numPages; number++)
      await (await document.getPage(number)).getTextContent();
  });
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** What is still in use after everything unused has been cleared away, which takes a few turns. */
async function heldMemory(): Promise<number> {
  setFlagsFromString("--expose-gc");
  for (let turn = 0; turn < 4; turn++) {
    runInNewContext("gc")();
    await sleep(20);
  }
  return process.memoryUsage().heapUsed;
}
