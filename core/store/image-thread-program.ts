/** The long work on whole copies of the vault, in a thread of its own. */
import { offerWork } from "../app/thread-program";
import {
  createBackupDatabaseBuffer,
  createBackupDatabaseFile,
  isLiveDatabaseIntact,
  materializeSealedImageToDekFile,
  validateBackupDatabase,
  validateBackupKeySecurity,
} from "./images";
import { checkSealedFile } from "./sealed-bytes";

const work = {
  createBackupDatabaseBuffer,
  createBackupDatabaseFile,
  checkSealedFile,
  isLiveDatabaseIntact,
  materializeSealedImageToDekFile,
  validateBackupDatabase,
  validateBackupKeySecurity,
};

export type ImageWork = typeof work;

offerWork(work);
