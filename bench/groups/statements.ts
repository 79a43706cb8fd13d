/**
 * Reading a statement of 10,000 transactions, against what the PDF library needs to give its text for
 * the first time, and against the memory that the result takes by itself.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { parentPort, Worker, workerData } from "node:worker_threads";
import { withPdf } from "../../core/funds/statements/pdf-document";
import { readStatement } from "../../core/funds/statements/statement-reading";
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
    floor.push(await timeOfBareText(bytes));
    const start = performance.now();
    await read(bytes);
    ours.push(performance.now() - start);
  }
  const ratio = median(ours) / median(floor);
  return { name: "10,000 transactions, against the bare text of the PDF", ratio, aim: 1.2 };
}

async function measureMemory(bytes: Uint8Array): Promise<Measurement> {
  const before = await heldMemory();
  const reading = await read(bytes);
  const withReading = await heldMemory();
  const copy = structuredClone(reading);
  const withCopy = await heldMemory();
  if (copy.mutualFunds.length !== reading.mutualFunds.length)
    throw new Error("The copy is incomplete");
  return {
    name: "memory held after reading, against the result",
    ratio: (withReading - before) / (withCopy - withReading),
    aim: 1.2,
  };
}

/** With the start and the end of the thread in which it happens. */
async function read(bytes: Uint8Array) {
  const answer = await readStatement(Uint8Array.from(bytes).buffer, PASSWORD, () => {});
  if (!answer.success) throw new Error("The statement could not be read");
  return answer.data;
}

/** In a thread, too: used again and again in one place, the library gets quicker than any import sees it. */
function timeOfBareText(bytes: Uint8Array): Promise<number> {
  return new Promise((resolve, reject) => {
    const [, program = ""] = process.argv;
    const thread = new Worker(program, { argv: ["--bare-text"], workerData: bytes });
    thread.once("message", resolve).once("error", reject);
  });
}

/** That thread's side. Its start doesn't count. */
export async function extractBareText(): Promise<void> {
  const start = performance.now();
  await withPdf(workerData, PASSWORD, async ({ document }) => {
    for (let number = 1; number <= document.numPages; number++)
      await (await document.getPage(number)).getTextContent();
  });
  parentPort?.postMessage(performance.now() - start);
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
