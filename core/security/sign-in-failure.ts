/** What the person reads when the password was right and the vault didn't open all the same. */
import { DATABASE_DAMAGED } from "../../common/records/backup";
import { DISK_FULL, isDiskFull } from "../app/disk-full";
import { UNREADABLE } from "../store/database";
import { KEYS_REFUSED } from "./keys/key-ring-store";

/** Null for a failure that has no sentence of its own. */
export function sentenceOf(failure: unknown, by: "password" | "device"): string | null {
  if (isDiskFull(failure)) return DISK_FULL;
  if (failure instanceof Error && failure.message === KEYS_REFUSED) return KEYS_REFUSED;
  if (!isUnreadable(failure)) return null;
  return by === "password" ? DATABASE_DAMAGED : UNREADABLE;
}

/** The engine finds a damaged first page no database at all. */
function isUnreadable(failure: unknown): boolean {
  if (!(failure instanceof Error)) return false;
  const { code = "", message } = failure as NodeJS.ErrnoException;
  return message === UNREADABLE || /^SQLITE_(NOTADB|CORRUPT)/.test(code);
}

/** Some key didn't open what it should: another password's, or a damaged one. */
export function isWrongKey(failure: unknown): boolean {
  const message = failure instanceof Error ? failure.message : "";
  return /DECRYPTION_FAILED|unable to authenticate|Unsupported state/.test(message);
}
