/**
 * From a PDF file to what the statement says. Anybody may have made the file, and a small one can take
 * any time and memory: so it is read in a thread of its own, which is ended when that is too much.
 */
import { logger } from "../../app/log";
import { Refusal } from "../../app/refusal";
import { WorkThread } from "../../app/work-thread";
import { atSessionMoment } from "../../notices/session-moments";
import { platform } from "../../platform/platform";
import { VAULT_CLOSED } from "../../store/database";
import type { ParseAnswer } from "./cas-parser";
import { debugDumpsEnabled } from "./debug-dumps";
import { INVALID_PDF } from "./pdf-document";
import type { ReadingStep, StatementWork } from "./statement-thread-program";

/** Thirty thousand transactions take some seconds. */
const LONGEST_MS = 120_000;
/** Which the same statement needs a tenth of. */
const MOST_MEMORY = 1024 * 1024 * 1024;

/** Takes the file's memory over. Whoever signs out breaks it off. */
export async function readStatement(
  file: ArrayBuffer,
  password: string,
  onStep: (...step: ReadingStep) => void,
): Promise<ParseAnswer> {
  const thread = new WorkThread<StatementWork>("statement-thread", (step) =>
    onStep(...(step as ReadingStep)),
  );
  const { clock } = platform();
  const begun = clock.computed();
  const memoryBefore = process.memoryUsage.rss();
  let isTooMuch = false;
  let isSignedOut = false;
  const forget = [
    clock.every(1000, () => {
      isTooMuch ||=
        clock.computed() - begun >= LONGEST_MS ||
        // The engine's own limits leave out what a file unpacks to.
        process.memoryUsage.rss() - memoryBefore >= MOST_MEMORY;
      if (isTooMuch) thread.stop();
    }),
    atSessionMoment("signing-out", () => {
      isSignedOut = true;
      thread.stop();
    }),
  ];
  try {
    return await thread.run("readStatement", file, password, debugDumpsEnabled());
  } catch (error) {
    if (isSignedOut) throw new Refusal(VAULT_CLOSED);
    if (!isTooMuch && !isOutOfMemory(error)) throw error;
    logger.error("A statement took too much time or memory to read", error);
    return { success: false, error: INVALID_PDF };
  } finally {
    for (const each of forget) each();
  }
}

const isOutOfMemory = (error: unknown) =>
  (error as NodeJS.ErrnoException).code === "ERR_WORKER_OUT_OF_MEMORY";
