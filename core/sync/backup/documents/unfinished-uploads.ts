/**
 * Uploads of documents that were broken off. On a slow line a large scan takes several evenings, so
 * they outlast the core; and as Google lets anybody write to the address of an upload, the file in
 * which they are kept is sealed.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomic } from "../../../app/atomic-write";
import { logger } from "../../../app/log";
import { PathManager } from "../../../app/paths";
import { SecureWipeService } from "../../../keys/secure-memory";
import { SessionManager } from "../../../keys/session";
import { EncryptionService } from "../../../store/encryption";

/** By what is sent where; the address is Google's for the upload. */
type Addresses = Record<string, string>;

/** Google forgets them after a week. */
const MOST_KEPT = 20;

export function addressOfUpload(upload: string): string | null {
  return read()[upload] ?? null;
}

/** Without an address the upload is forgotten. */
export function keepUpload(upload: string, address: string | null): void {
  const { [upload]: known = null, ...others } = read();
  if (known === address) return;
  const kept = Object.entries(address ? { ...others, [upload]: address } : others);
  write(Object.fromEntries(kept.slice(-MOST_KEPT)));
}

function read(): Addresses {
  const path = filePath();
  if (!existsSync(path)) return {};
  try {
    return withKey((key) => {
      const plain = EncryptionService.getInstance().decryptBufferData(readFileSync(path), key);
      return JSON.parse(plain.toString("utf8"));
    });
  } catch (error) {
    logger.warn("Unfinished uploads can't be read, and begin anew", error);
    return {};
  }
}

function write(addresses: Addresses): void {
  try {
    withKey((key) => {
      const plain = Buffer.from(JSON.stringify(addresses), "utf8");
      writeFileAtomic(filePath(), EncryptionService.getInstance().encryptBufferData(plain, key));
      return {};
    });
  } catch (error) {
    logger.warn("An unfinished upload can't be kept", error);
  }
}

/** Nothing is kept while nobody is signed in, as after a password reset. */
function withKey(work: (key: Buffer) => Addresses): Addresses {
  const { bek, ebk } = SessionManager.getInstance().getBackupKeys();
  try {
    return bek ? work(bek) : {};
  } finally {
    SecureWipeService.getInstance().wipeMultiple(bek, ebk);
  }
}

const filePath = () => join(PathManager.getInstance().getVaultRoot(), "unfinished-uploads");
