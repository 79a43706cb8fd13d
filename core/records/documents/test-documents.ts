/** A vault with a signed-in session and files to pick, for tests of its documents. */
import { randomBytes } from "node:crypto";
import { mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PathManager } from "../../app/paths";
import type { TestPlatformOptions } from "../../platform/test-platform";
import { SessionManager } from "../../security/session";
import { openTestVault } from "../../store/test-vault";

export async function openTestDocuments(options: TestPlatformOptions = {}) {
  const vault = await openTestVault(options);
  const backupKey = randomBytes(32);
  SessionManager.getInstance().setBackupKeys(backupKey, randomBytes(60));
  return { ...vault, backupKey, db: vault.database.getDatabase() };
}

/** A file of this name outside of the vault. */
export function pickable(name: string, content: string | Uint8Array): string {
  const path = join(mkdtempSync(join(tmpdir(), "zelvanti-picked-")), name);
  writeFileSync(path, content);
  return path;
}

export const documentFiles = () => readdirSync(PathManager.getInstance().getDocumentsDir());
