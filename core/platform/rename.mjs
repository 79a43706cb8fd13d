// Plain JavaScript, because the build puts its work in place by it, too.
import { renameSync, unlinkSync } from "node:fs";

/** A virus scanner looks at a new file for a moment, and Windows touches nothing that somebody has open. */
const PATIENCE_MS = 2000;
const IN_USE = ["EPERM", "EACCES", "EBUSY"];

/**
 * Renames a file or folder. Waits where it stands: what follows counts on the new name.
 * @param {string} from
 * @param {string} to
 */
export function rename(from, to, patienceMs = PATIENCE_MS) {
  untilFree(() => renameSync(from, to), patienceMs);
}

/**
 * Deletes a file, if there is one, with the same patience.
 * @param {string} path
 */
export function deleteFile(path) {
  // In a folder called "आशा" `rmSync` of some Node.js for Windows deletes nothing, and says nothing.
  untilFree(() => {
    try {
      unlinkSync(path);
    } catch (error) {
      if (error.code !== "ENOENT") throw error;
    }
  }, PATIENCE_MS);
}

/** @param {() => void} work @param {number} patienceMs */
function untilFree(work, patienceMs) {
  for (const limit = performance.now() + patienceMs; ; pause(50)) {
    try {
      return work();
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
