// Plain JavaScript, because the build puts its work in place by it, too.
import { renameSync } from "node:fs";

/** A virus scanner looks at a new file for a moment, and Windows renames nothing that somebody has open. */
const PATIENCE_MS = 2000;
const IN_USE = ["EPERM", "EACCES", "EBUSY"];

/**
 * Renames a file or folder. Waits where it stands: what follows counts on the new name.
 * @param {string} from
 * @param {string} to
 */
export function rename(from, to) {
  for (const limit = performance.now() + PATIENCE_MS; ; pause(50)) {
    try {
      return renameSync(from, to);
    } catch (error) {
      const mayPass = process.platform === "win32" && IN_USE.includes(error.code);
      if (!mayPass || performance.now() > limit) throw error;
    }
  }
}

/** @param {number} ms */
function pause(ms) {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
}
