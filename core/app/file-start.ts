/** The first bytes of a file, by which sealed files are told apart: they begin with random ones. */
import { closeSync, existsSync, openSync, readSync } from "node:fs";

/** In hexadecimal; null when there are fewer. */
export function readStart(path: string, length: number): string | null {
  if (!existsSync(path)) return null;
  const start = Buffer.alloc(length);
  const file = openSync(path, "r");
  try {
    return readSync(file, start) === length ? start.toString("hex") : null;
  } finally {
    closeSync(file);
  }
}
