/** A vault as another computer has backed it up to a local Google, for tests and measurements. */
import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PathManager } from "../../app/paths";
import type { Connection } from "../../store/connection";
import { EmailRepository } from "../../store/email-accounts";
import { EncryptionService } from "../../store/encryption";
import { openTestVault } from "../../store/test-vault";
import { type BundleContent, bundleChecksum } from "../../sync/cloud/metadata-bundle";

interface Google {
  place(email: string, file: { name: string; text?: string; base64?: string; id?: string }): string;
}

/** Plain SQLite under the key, with that vault's primary account. Takes the platform in use. */
export async function sealImage(
  email: string,
  backupKey: Buffer,
  fill: (db: Connection) => void,
): Promise<Buffer> {
  const { database } = await openTestVault();
  new EmailRepository().createMasterEmail(email, "Asha Rao", "gmail");
  fill(database.getDatabase());
  const path = join(PathManager.getInstance().getBackupsRoot(), "image");
  const { error } = await database.createBackupDatabaseBuffer(path, backupKey);
  database.deleteDatabase();
  if (error) throw new Error(error);
  return readFileSync(path);
}

export async function placeCloudVault(
  google: Google,
  email: string,
  { password, fill }: { password: string; fill: (db: Connection) => void },
): Promise<{ imageId: string; salt: string; backupKey: Buffer }> {
  const encryption = EncryptionService.getInstance();
  const backupKey = randomBytes(32);
  const salt = encryption.generateSalt();
  const passwordKey = await encryption.derivePasswordKey(password, salt);
  const base64 = (await sealImage(email, backupKey, fill)).toString("base64");
  const databaseFileId = google.place(email, { name: "zelvanti.enc", base64 });
  const content: BundleContent = {
    version: 2,
    appVersion: "1.0.0",
    createdBy: email,
    timestamp: "2025-04-01T10:00:00.000Z",
    metadataId: encryption.generateUUID(),
    databaseFileId,
    databaseFilename: "zelvanti.enc",
    databaseType: "buffer",
    payload: { salt, key: encryption.createEscrowKey(backupKey, passwordKey).toString("base64") },
  };
  const text = JSON.stringify({ ...content, checksum: bundleChecksum(content) });
  google.place(email, { name: "metadata.json", text });
  return { imageId: databaseFileId, salt, backupKey };
}

export function addNote(db: Connection, note: string): void {
  db.prepare("INSERT INTO notes (title) VALUES (?)").run(note);
}
