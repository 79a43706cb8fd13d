/** A copy of a document for use outside of the vault. */
import type { DocumentSaveResult } from "../../../common/records/documents";
import { logger } from "../../app/log";
import { platform } from "../../platform/platform";
import { storeDocumentFile } from "../../sync/backup/document-files";
import { failureOf } from "../refusal";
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
    // Whatever it replaces is gone only when all of the copy is there.
    storeDocumentFile(savedPath, document.data);
    logger.info("Document saved to file", documentId, savedPath);
    return { success: true, savedPath };
  } catch (error) {
    return failureOf(error, "Failed to write file");
  }
}
