/** A folder for whoever or whatever is new; one that there is already serves as well. */
import { toTitleCase } from "../../../common/text";
import { logger } from "../../app/log";
import { DatabaseService } from "../../store/database";

/** Never fails: nobody is kept from being added for want of a folder. */
export function ensureFolderExists(given: string | null | undefined): void {
  const name = toTitleCase(given);
  if (!name) return;
  try {
    const { changes } = DatabaseService.getInstance()
      .getDatabase()
      .prepare(
        `INSERT INTO document_folders (name, sort_order)
           SELECT ?, COALESCE(MAX(sort_order) + 1, 0) FROM document_folders WHERE true
         ON CONFLICT DO NOTHING`,
      )
      .run(name);
    if (changes) logger.info(`DocumentFolderService: Created the folder "${name}"`);
  } catch (error) {
    logger.error("DocumentFolderService: Failed to create a folder", error);
  }
}
