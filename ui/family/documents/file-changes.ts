/** What both pages of the documents vault do with files, and what they say about it. */
import { useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { track } from "../../shell/analytics";
import { chooseFile } from "../../shell/fields/file-chooser";
import { documentsService } from "../../shell/papers/documents-service";
import { useDocumentDownload } from "../../shell/papers/download";
import { useSnackbar } from "../../shell/snackbar";

/** Where a file was added or deleted, for the usage events. */
type Location = "documents_root" | "folder";

/** `onChanged` gets the id of a document that was added. */
export function useFileChanges(location: Location, onChanged: (addedId?: string) => void) {
  const [isAdding, setAdding] = useState(false);
  const { showSnackbar } = useSnackbar();
  const download = useDocumentDownload("Failed to save document.");

  const addPicked = async (file: File, folderId: number | null) => {
    setAdding(true);
    const answer = await (folderId === null
      ? documentsService.addToRoot(file)
      : documentsService.addToFolder(file, folderId)
    ).finally(() => setAdding(false));
    if (isWriteBlocked(answer)) return;
    if (answer.success) {
      track("vault_document_uploaded", { location });
      showSnackbar("Document added", "success");
      return onChanged(answer.documentId);
    }
    track("vault_document_upload_failed", { location });
    showSnackbar(answer.error || "Could not add document.", "error");
  };

  return {
    download,
    /** A file is on its way into the vault, which can take a while. */
    isAdding,
    /** Without a folder, to the vault's root. */
    add: (folderId: number | null) => chooseFile((file) => void addPicked(file, folderId)),
    /** Answers whether the file has gone. */
    async remove(documentId: string): Promise<boolean> {
      const answer = await documentsService.removeFile(documentId);
      if (isWriteBlocked(answer)) return false;
      if (answer.success) {
        track("vault_document_deleted", { location });
        showSnackbar("Document removed", "success");
        onChanged();
        return true;
      }
      track("vault_document_delete_failed", { location });
      const isStillNeeded = answer.code === "HAS_ENTITY_LINKS";
      showSnackbar(
        answer.error || "Could not remove document.",
        isStillNeeded ? "warning" : "error",
      );
      return false;
    },
  };
}
