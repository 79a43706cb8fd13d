/** The thread's own side: does one piece of work, answers, and ends. */
import { parentPort } from "node:worker_threads";
import { passLogsOn } from "../app/log";
import type { FromThread } from "./image-thread";
import {
  createBackupDatabaseBuffer,
  createBackupDatabaseFile,
  isLiveDatabaseIntact,
  materializeSealedImageToDekFile,
  validateBackupDatabase,
  validateBackupKeySecurity,
} from "./images";
import { checkSealedFile } from "./sealed-bytes";

const work = {
  createBackupDatabaseBuffer,
  createBackupDatabaseFile,
  checkSealedFile,
  isLiveDatabaseIntact,
  materializeSealedImageToDekFile,
  validateBackupDatabase,
  validateBackupKeySecurity,
};

export type ImageWork = typeof work;

const tell = (message: FromThread) => parentPort?.postMessage(message);

passLogsOn((log, args) => tell({ log, args }));
parentPort?.once("message", async ({ name, args }: { name: keyof ImageWork; args: unknown[] }) => {
  try {
    const carryOut = work[name] as (...given: unknown[]) => unknown;
    tell({ answer: await carryOut(...args) });
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    tell({ failure: { message, code } });
  } finally {
    for (const key of args) if (key instanceof Uint8Array) key.fill(0);
  }
});
