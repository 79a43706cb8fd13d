/*
 * Gives components a function that has the desktop bridge save one document, and reports the
 * outcome in a snackbar. An answer of failure and a thrown error both end in a message, so the
 * caller's promise doesn't tell whether anything was saved.
 */
import { desktopBridge } from "../bridge/desktop-shell";
import { logger } from "../bridge/logger";
import { useSnackbar } from "../snackbar";
import { documentProblem } from "./file-texts";

/** Saves a document where the user says, and tells how that went. */
export function useDocumentDownload(failure: string): (documentId: string) => Promise<void> {
  const { showSnackbar } = useSnackbar();
  return async (documentId) => {
    const api = desktopBridge()?.api.document;
    if (!api) {
      logger.error("Document save API not available");
      return showSnackbar("Download not available", "error");
    }
    try {
      const answer = await api.saveToFile(documentId);
      if (answer.success) return showSnackbar("Document saved successfully", "success");
      // Calling it off is no failure, so nothing is shown or logged.
      if (answer.canceled) return;
      logger.error("Failed to save document:", answer.error);
      // An answer with empty words falls back to the caller's `failure`.
      showSnackbar(documentProblem(answer.error) || failure, "error");
    } catch (error) {
      logger.error("Error saving document:", error);
      showSnackbar(failure, "error");
    }
  };
}
