/** A signed-in vault with two backup drives at the local Google double, for tests. */
import { randomBytes } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type GoogleDouble, startGoogleDouble } from "../../../standins/google/google-double";
import { ConfigService } from "../../app/config";
import { PathManager } from "../../app/paths";
import { ManualClock } from "../../platform/clock";
import type { TestPlatform } from "../../platform/test-platform";
import { OSKeystoreService } from "../../security/key-ring-store";
import { SessionManager } from "../../security/session";
import type { DatabaseService } from "../../store/database";
import { openTestVault } from "../../store/test-vault";
import { EmailRepository } from "../google/email-accounts";

/** The vault's primary account. */
export const ASHA = "asha@example.com";
/** A family member's account, used as a second drive. */
export const ROHAN = "rohan@example.com";

export interface VaultWithDrives {
  platform: TestPlatform;
  clock: ManualClock;
  database: DatabaseService;
  google: GoogleDouble;
  backupKey: Buffer;
  ashaId: number;
  rohanId: number;
}

/** Keep `restoreSettings` and `google.close` for after the test. */
export async function openVaultWithDrives(
  useSettings: (settings: Record<string, string>) => void,
): Promise<VaultWithDrives> {
  const clock = new ManualClock();
  const { platform, database, key } = await openTestVault({ clock });
  const google = await startGoogleDouble({ now: () => clock.now() });
  useSettings(google.settings());

  const backupKey = randomBytes(32);
  const session = SessionManager.getInstance();
  session.createSession();
  session.setDatabaseKey(key);
  session.setOAuthKey(randomBytes(32));
  session.setBackupKeys(backupKey, randomBytes(60));
  ConfigService.getInstance().setSalt("ab".repeat(32));

  const emails = new EmailRepository();
  const ashaId = emails.createMasterEmail(ASHA, "Asha Sharma", "gmail").id;
  const rohanId = emails.createOrUpdateEmail(ROHAN, "Rohan Sharma", "gmail", true, true).id;
  for (const email of [ASHA, ROHAN]) {
    await OSKeystoreService.getInstance().storeEncryptedOAuthData(email, google.tokensFor(email));
  }
  return { platform, clock, database, google, backupKey, ashaId, rohanId };
}

/** A document as the vault keeps it: a row and, unless told otherwise, a sealed file. */
export function addDocument(
  database: DatabaseService,
  uuid: string,
  { filename = `${uuid}.pdf`, withFile = true } = {},
): number {
  const localPath = `${uuid}.enc`;
  if (withFile) {
    writeFileSync(join(PathManager.getInstance().getDocumentsDir(), localPath), `sealed ${uuid}`);
  }
  const { lastInsertRowid } = database
    .getDatabase()
    .prepare(
      `INSERT INTO documents
         (doc_uuid, local_path, original_filename, file_size_bytes, mime_type, content_hash)
       VALUES (?, ?, ?, 1, 'application/pdf', ?)`,
    )
    .run(uuid, localPath, filename, uuid);
  return Number(lastInsertRowid);
}

export function setDocumentStatus(
  database: DatabaseService,
  uuid: string,
  status: "active" | "deleted",
): void {
  database
    .getDatabase()
    .prepare("UPDATE documents SET status = ? WHERE doc_uuid = ?")
    .run(status, uuid);
}
