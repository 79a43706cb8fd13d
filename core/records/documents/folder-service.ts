/** What people do with the folders of the documents vault. */
import type { FolderRequests, VaultFolder } from "../../../common/records/documents";
import type { CommandResult, RecordResult } from "../../../common/records/results";
import { toTitleCase } from "../../../common/text";
import { logger } from "../../app/log";
import { failureOf, Refusal } from "../refusal";
import { DocumentRepository } from "./document-repository";
import { FOLDER_NOT_FOUND, FolderRepository } from "./folder-repository";

const folders = new FolderRepository();
const documents = new DocumentRepository();

export function createFolder(name: string): RecordResult<{ folder: VaultFolder }> {
  try {
    const folder = folders.create(folderName(name));
    logger.info(`Document folder created: "${folder.name}" (${folder.id})`);
    return { success: true, folder };
  } catch (error) {
    return failureOf(error, "Unable to create folder. Please try again.");
  }
}

export function renameFolder(id: number, name: string): RecordResult<{ folder: VaultFolder }> {
  try {
    return { success: true, folder: folders.rename(id, folderName(name)) };
  } catch (error) {
    return failureOf(error, "Unable to rename folder. Please try again.");
  }
}

export function deleteFolder(id: number): CommandResult {
  try {
    const count = folders.countFiles(id);
    if (count > 0) {
      const remaining = `${count} ${count === 1 ? "document" : "documents"} remaining`;
      throw new Refusal(`Remove all documents from this folder first (${remaining}).`);
    }
    folders.deleteById(id);
    return { success: true };
  } catch (error) {
    return failureOf(error, "Unable to delete folder. Please try again.");
  }
}

export const listFoldersWithStats: FolderRequests["listFolders"] = () => {
  try {
    return { success: true, folders: folders.listAllWithStats() };
  } catch (error) {
    return failureOf(error, "Unable to load folders.");
  }
};

/** Without a folder, those in the vault's root. */
export function listFiles(folderId: number | null): ReturnType<FolderRequests["listRootFiles"]> {
  try {
    return { success: true, documents: documents.listActiveIn(folderId) };
  } catch (error) {
    return failureOf(error, "Unable to load files.");
  }
}

export const moveFile: FolderRequests["moveFile"] = (documentId, folderId) => {
  try {
    const document = documents.getByUuid(documentId);
    if (document?.status !== "active") throw new Refusal("Document not found.");
    const target = folderId ?? null;
    if (target !== null && !folders.exists(target)) throw new Refusal(FOLDER_NOT_FOUND);
    if (document.folder_id === target) return { success: true, unchanged: true };
    documents.updateFolderId(document.id, target);
    logger.info(`Document ${documentId} moved to ${placeName(target)}`);
    return { success: true };
  } catch (error) {
    return failureOf(error, "Unable to move document. Please try again.");
  }
};

/** For the log. */
export function placeName(folderId: number | null): string {
  return folderId === null ? "vault root" : `folder ${folderId}`;
}

function folderName(given: string): string {
  const name = toTitleCase(given);
  if (!name) throw new Refusal("Folder name cannot be empty.");
  return name;
}
