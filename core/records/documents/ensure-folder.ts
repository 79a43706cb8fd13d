/** Folders that nobody asks for: that of a new member, and those of a new vault. */
import { toTitleCase } from "../../../common/text";
import { logger } from "../../app/log";
import { nameInLog } from "../../app/name-in-log";
import { FolderRepository } from "./folder-repository";

/** One that there is already serves as well. Never fails: nothing is kept back for want of a folder. */
export function ensureFolderExists(given: string | null | undefined): void {
  const name = toTitleCase(given);
  if (!name) return;
  try {
    if (new FolderRepository().ensure(name))
      logger.info(`Document folder ensured: "${nameInLog(name)}"`);
  } catch (error) {
    logger.error("Failed to ensure document folder", nameInLog(name), error);
  }
}
