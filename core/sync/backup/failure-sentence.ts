/** What the user reads of a failure: the system's own words would name places on the disk. */
import { messageOrUnknown } from "../../app/message-of";
import { GoogleError } from "../google/google-request";
import { DatabaseBackupService } from "./database-backup";

export function sentenceOf(error: unknown): string {
  if (isFromSystem(error)) return DatabaseBackupService.getInstance().getUserFriendlyMessage(error);
  return messageOrUnknown(error);
}

function isFromSystem(error: unknown): boolean {
  if (!(error instanceof Error) || error instanceof GoogleError) return false;
  const { code, cause } = error as NodeJS.ErrnoException;
  return Boolean(code ?? (cause as NodeJS.ErrnoException | undefined)?.code);
}
