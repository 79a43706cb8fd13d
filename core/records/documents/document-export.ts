/** A copy of a document for use outside of the vault. */
import { randomUUID } from "node:crypto";
import { dirname, join } from "node:path";
import type { DocumentSaveResult } from "../../../common/records/documents";
import { logger } from "../../app/log";
import { nameInLog } from "../../app/name-in-log";
import { failureOf, Refusal } from "../../app/refusal";
import { platform } from "../../platform/platform";
import { DatabaseService } from "../../store/database";
import { storeDocumentFile, withBackupKey } from "../../sync/backup/documents/document-files";
import { getDocumentContent } from "./document-store";

export async function saveToFile(documentId: string): Promise<DocumentSaveResult> {
  const document = await getDocumentContent(documentId);
  if (!document.success) return document;
  try {
    const savedPath = await platform().files.askWhereToSave({
      title: "Save Document",
      suggestedName: document.originalFilename,
    });
    if (!savedPath) return { success: false, canceled: true };
    // The dialog stays open when the vault closes, and whoever finds it there may be anybody.
    const isOpen = DatabaseService.getInstance().isOpen() && withBackupKey(Boolean);
    if (!isOpen) throw new Refusal("Not authenticated");
    // Whatever it replaces is gone only when all of the copy is there. A long name has no room for more.
    const partial = join(dirname(savedPath), `${randomUUID()}.partial`);
    storeDocumentFile(savedPath, document.data, partial);
    logger.info("Document saved to file", documentId, nameInLog(savedPath));
    return { success: true, savedPath };
  } catch (error) {
    return failureOf(error, "Failed to write file");
  }
}
