import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

/**
 * The files anywhere in `folder` whose content is looked for. The browser replaces files of its
 * own while it runs, also for a moment after a kill: when one is gone, all are looked at anew.
 */
export function findFiles(
  folder: string,
  isLookedFor: (content: Buffer, path: string) => boolean,
): string[] {
  for (;;) {
    try {
      return readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name))
        .filter((path) => isLookedFor(readFileSync(path), path));
    } catch (error) {
      const isGone = (error as NodeJS.ErrnoException).code === "ENOENT";
      if (!isGone || !existsSync(folder)) throw error;
    }
  }
}
