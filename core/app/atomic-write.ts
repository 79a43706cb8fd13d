/**
 * Replaces small files whole: a reader, also the one after a power cut, finds the old content or
 * the new one, never half of it.
 */
import { closeSync, fchmodSync, fsyncSync, openSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { rename } from "../platform/rename.mjs";
import { logger } from "./log";
import { messageOf } from "./refusal";

export interface AtomicWriteOptions {
  /** Permission bits of the finished file. */
  mode?: number;
}

export function writeJsonAtomic(
  path: string,
  value: unknown,
  options: AtomicWriteOptions = {},
): void {
  writeFileAtomic(path, JSON.stringify(value, null, 2), options);
}

export function writeFileAtomic(
  path: string,
  data: string | Uint8Array,
  { mode = 0o644 }: AtomicWriteOptions = {},
): void {
  const temporary = `${path}.tmp`;
  try {
    writeToDisk(temporary, data, mode);
    rename(temporary, path);
  } catch (error) {
    ignoreFailure(() => rmSync(temporary, { force: true }));
    const reason = messageOf(error);
    logger.error(`Atomic write failed for ${path}:`, reason);
    throw new Error(`Failed to write file atomically: ${reason}`, { cause: error });
  }
  flushFolder(dirname(path));
}

function writeToDisk(path: string, data: string | Uint8Array, mode: number): void {
  const descriptor = openSync(path, "w", mode);
  try {
    // Before the content: a private file is never readable by others, not even for a moment.
    ignoreFailure(() => fchmodSync(descriptor, mode));
    writeFileSync(descriptor, data);
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/** Makes new names of files last; some systems can't do that for a folder. */
export function flushFolder(folder: string): void {
  ignoreFailure(() => {
    const descriptor = openSync(folder, "r");
    try {
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
  });
}

function ignoreFailure(step: () => void): void {
  try {
    step();
  } catch {}
}
