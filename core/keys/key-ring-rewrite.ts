/**
 * Every change of the keys' wrapping goes through here: the three wrapped keys, the salt and the
 * device's password key must fit each other, or nothing opens the vault any more. Both complete sets
 * are noted before the first write, so that a sign-in can mend what an interruption left.
 */
import { ConfigService } from "../app/config";
import { isDiskFull } from "../app/disk-full";
import { logger } from "../app/log";
import { DatabaseService } from "../store/database";
import { EncryptionService } from "../store/encryption";
import { OSKeystoreService } from "./key-ring-store";
import { SecureWipeService } from "./secure-memory";

/** The vault's keys as one password wraps them, in base64, with that password's salt. */
export interface WrappedKeySet {
  dek: string;
  oek: string;
  bek: string;
  salt: string;
}

interface RewriteNote {
  before: WrappedKeySet;
  after: WrappedKeySet;
}

/** A write was refused. `isUndone` says whether the old keys and salt are all in place again. */
export class KeyRingRewriteError extends Error {
  constructor(
    message: string,
    readonly isUndone: boolean,
  ) {
    super(message);
  }
}

// --- one at a time -------------------------------------------------------------------------------

let lastWork: Promise<unknown> = Promise.resolve();

function oneAtATime<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = lastWork.then(work);
  lastWork = result.catch(() => {});
  return result;
}

/** Resolves when no rewrite or repair is under way. */
export async function keyRingSettled(): Promise<void> {
  await lastWork;
}

// --- rewriting -----------------------------------------------------------------------------------

/** Replaces the whole ring, and the password key that the device keeps; on a refusal, nothing. */
export function rewriteKeyRing(after: WrappedKeySet, passwordKey: Uint8Array): Promise<void> {
  return oneAtATime(async () => {
    const store = OSKeystoreService.getInstance();
    const earlierNote = await store.getRewriteNote();
    const before = chooseSetBefore(await readKeySet(), parseNote(earlierNote));
    const sealedPasswordKey = await store.getSealedPDK();
    try {
      await store.storeRewriteNote(JSON.stringify({ before, after }));
    } catch (error) {
      // A refused write may have been carried out all the same.
      await (earlierNote ? store.storeRewriteNote(earlierNote).catch(() => {}) : forgetNote());
      throw error;
    }

    const refused = await writeKeySet(after);
    if (refused.length > 0) {
      const isUndone = await undo(before);
      if (isUndone) await forgetNote();
      throw new KeyRingRewriteError(refused.join(", "), isUndone);
    }
    if (!(await store.updatePDK(passwordKey))) {
      if (sealedPasswordKey) await store.restoreSealedPDK(sealedPasswordKey).catch(() => {});
      // The device may hold either password key now: the note stays until a sign-in has settled it.
      throw new KeyRingRewriteError("Failed to update password key", await undo(before));
    }
    await forgetNote();
  });
}

/** What is stored; or, while that may be a mixture, what was there before it became one. */
function chooseSetBefore(stored: WrappedKeySet | null, note: RewriteNote | null): WrappedKeySet {
  if (note && !isSame(stored, note.before) && !isSame(stored, note.after)) return note.before;
  if (!stored) throw new Error("The key ring is not complete");
  return stored;
}

async function undo(before: WrappedKeySet): Promise<boolean> {
  const refused = await writeKeySet(before, { isUndoing: true });
  if (refused.length > 0) logger.error("Key ring: putting the old keys back failed", refused);
  return refused.length === 0;
}

/** Answers what was refused. A new set ends at the first refusal, an undoing tries everything. */
async function writeKeySet(
  set: WrappedKeySet,
  { isUndoing = false }: { isUndoing?: boolean } = {},
): Promise<string[]> {
  const store = OSKeystoreService.getInstance();
  const bytes = (text: string) => Buffer.from(text, "base64");
  const writes: [refusal: string, write: () => boolean | Promise<boolean>][] = [
    ["Failed to update encrypted database key", () => store.updateEncryptedDEK(bytes(set.dek))],
    ["Failed to update encrypted OAuth key", () => store.updateEncryptedOAuthKey(bytes(set.oek))],
    ["Failed to update encrypted backup key", () => store.updateEncryptedBEK(bytes(set.bek))],
    ["Failed to update salt", () => saveSalt(set.salt)],
  ];
  const refused: string[] = [];
  for (const [refusal, write] of writes) {
    if (await write()) continue;
    refused.push(refusal);
    if (!isUndoing) break;
  }
  return refused;
}

function saveSalt(salt: string): boolean {
  try {
    ConfigService.getInstance().setSalt(salt);
    return true;
  } catch {
    return false;
  }
}

async function readKeySet(): Promise<WrappedKeySet | null> {
  const store = OSKeystoreService.getInstance();
  const dek = await store.getEncryptedDEK();
  const oek = await store.getEncryptedOAuthKey();
  const bek = await store.getEncryptedBEK();
  const salt = ConfigService.getInstance().getSalt();
  if (!dek || !oek || !bek || !salt) return null;
  const text = (key: Buffer) => key.toString("base64");
  return { dek: text(dek), oek: text(oek), bek: text(bek), salt };
}

function isSame(one: WrappedKeySet | null, other: WrappedKeySet): boolean {
  return (
    one?.dek === other.dek &&
    one.oek === other.oek &&
    one.bek === other.bek &&
    one.salt === other.salt
  );
}

// --- mending what an interrupted rewrite left ----------------------------------------------------

/** The password key for a set: derived from a typed password, or the one that the device keeps. */
export interface KeyAtHand {
  source: "password" | "device";
  forKeys(keys: WrappedKeySet): Promise<Buffer>;
}

export interface MendedKeyRing {
  /** The caller's own, to wipe after use. */
  passwordKey: Buffer;
  keys: WrappedKeySet;
}

/**
 * When a rewrite was interrupted, finds the set that the key at hand opens and makes it the whole
 * ring again. Null when there is nothing to mend, or when the key opens neither set.
 */
export function mendKeyRing(key: KeyAtHand): Promise<MendedKeyRing | null> {
  return oneAtATime(async () => {
    const note = parseNote(await readNote());
    if (!note) return null;
    for (const keys of [note.after, note.before]) {
      const passwordKey = await key.forKeys(keys);
      if (await opensVault(keys, passwordKey)) {
        await settle(keys, passwordKey, key.source);
        return { passwordKey, keys };
      }
      SecureWipeService.getInstance().wipe(passwordKey);
    }
    return null;
  });
}

/** After a sign-in: the device may have got another vault's key meanwhile. Wipes the given one. */
export function returnKeyToDevice(passwordKey: Buffer): void {
  void oneAtATime(async () => {
    const store = OSKeystoreService.getInstance();
    if (await store.hasDeviceAnotherPDK()) await store.storePDK(passwordKey);
  })
    .catch((error) =>
      logger.error("Key ring: the device could not be asked whose key it has", error),
    )
    .finally(() => SecureWipeService.getInstance().wipe(passwordKey));
}

async function settle(
  keys: WrappedKeySet,
  passwordKey: Buffer,
  source: KeyAtHand["source"],
): Promise<void> {
  const store = OSKeystoreService.getInstance();
  const refused = await writeKeySet(keys);
  const isDeviceRight = source === "device" || (await store.storePDK(passwordKey));
  if (refused.length > 0 || !isDeviceRight) {
    logger.warn("Key ring: not mended completely, the next sign-in tries again", refused);
    // Until then only this password counts: the other one may have been given up for a reason.
    await store.storeRewriteNote(JSON.stringify({ before: keys, after: keys })).catch(() => {});
    return;
  }
  await forgetNote();
  logger.info("Key ring: mended after an interrupted change of the master password");
}

/** A set may stem from an earlier vault, so its database key has to open the present one. */
async function opensVault(keys: WrappedKeySet, passwordKey: Buffer): Promise<boolean> {
  const encryption = EncryptionService.getInstance();
  const database = DatabaseService.getInstance();
  const unwrapped: Buffer[] = [];
  try {
    for (const wrapped of [keys.dek, keys.oek, keys.bek]) {
      unwrapped.push(encryption.decryptEscrowKey(Buffer.from(wrapped, "base64"), passwordKey));
    }
    await database.openDatabase(unwrapped[0] as Buffer, undefined, {
      readonly: true,
      deferSchema: true,
    });
    database.close();
    return true;
  } catch (error) {
    // Nothing opens on a full disk, and that says nothing about the key.
    if (isDiskFull(error)) throw error;
    return false;
  } finally {
    SecureWipeService.getInstance().wipeMultiple(...unwrapped);
  }
}

// --- the note ------------------------------------------------------------------------------------

function parseNote(text: string | null): RewriteNote | null {
  if (!text) return null;
  try {
    return JSON.parse(text) as RewriteNote;
  } catch {
    logger.error("Key ring: the note of an interrupted change makes no sense and is ignored");
    return null;
  }
}

/** A store that can't say answers as if there were none: the sign-in itself tells what is wrong. */
async function readNote(): Promise<string | null> {
  try {
    return await OSKeystoreService.getInstance().getRewriteNote();
  } catch (error) {
    logger.error("Key ring: an interrupted change could not be looked for", error);
    return null;
  }
}

async function forgetNote(): Promise<void> {
  try {
    await OSKeystoreService.getInstance().deleteRewriteNote();
  } catch (error) {
    logger.warn("Key ring: the note of a finished change could not be removed", error);
  }
}
