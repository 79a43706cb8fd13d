/** Once per run, around all journeys: the folder in which they share prepared vaults. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

export function setup(): () => void {
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-vaults-"));
  process.env.PREPARED_VAULTS = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
