/** What the person reads when the password was right and the vault didn't open all the same. */
import { FILES_LOCKED } from "../../common/records/app-mode";
import { DATABASE_DAMAGED } from "../../common/records/backup";
import { areFilesLocked, DISK_FULL, isDiskFull } from "../app/disk-full";
import { codeOf, messageOf } from "../app/refusal";
import { UNREADABLE } from "../store/database";

/** Null for a failure that has no sentence of its own. */
export function signInSentenceOf(failure: unknown, by: "password" | "device"): string | null {
  if (isDiskFull(failure)) return DISK_FULL;
  if (areFilesLocked(failure) || engineCodeOf(failure) === "SQLITE_CANTOPEN") return FILES_LOCKED;
  if (codeOf(failure) === "keysRefused") return messageOf(failure);
  if (!isUnreadable(failure)) return null;
  return by === "password" ? DATABASE_DAMAGED : UNREADABLE;
}

/** The engine finds a damaged first page no database at all. */
function isUnreadable(failure: unknown): boolean {
  return (
    codeOf(failure) === "vaultUnreadable" || /^SQLITE_(NOTADB|CORRUPT)/.test(engineCodeOf(failure))
  );
}

const engineCodeOf = (failure: unknown) => (Object(failure) as NodeJS.ErrnoException).code ?? "";
