/** The side of the thread: does one piece of work for the core (`work-thread.ts`), answers, and ends. */
import { parentPort } from "node:worker_threads";
import { redactSensitive } from "../../common/redaction";
import { type LogLevel, passLogsOn } from "./log";

/** Functions that can be called from another thread. */
export type Work<Offered> = Record<keyof Offered, (...args: never[]) => unknown>;

export type FromThread =
  | { log: LogLevel; args: unknown[] }
  | { word: unknown }
  | { answer: unknown }
  | { failure: { message: string; code?: string } };

const tell = (message: FromThread) => parentPort?.postMessage(message);

/** For what the core wants to know before the work is done. */
export const tellCore = (word: unknown) => tell({ word });

interface Order<Name> {
  name: Name;
  args: unknown[];
  endWanted: Int32Array;
}

/** The core sets it to 1 when it wants the work to end. */
let flag: Int32Array | null = null;

/** Throws once nobody wants the work any more: for the moments between two long steps. */
export function goOn(): void {
  if (flag && Atomics.load(flag, 0) === 1) throw new Error("The work was stopped");
}

export function offerWork<Offered extends Work<Offered>>(work: Offered): void {
  // Shortened here already: the core would stand still while it takes a text of millions of letters.
  passLogsOn((log, args) => tell({ log, args: redactSensitive(args) as unknown[] }));
  parentPort?.once("message", async ({ name, args, endWanted }: Order<keyof Offered>) => {
    flag = endWanted;
    try {
      goOn();
      const carryOut = work[name] as (...given: never[]) => unknown;
      tell({ answer: await carryOut(...(args as never[])) });
    } catch (error) {
      const { message, code } = error as NodeJS.ErrnoException;
      tell({ failure: { message, code } });
    } finally {
      for (const key of args) if (key instanceof Uint8Array) key.fill(0);
    }
  });
}
