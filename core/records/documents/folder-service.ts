/** What people do with the folders of the documents vault. */
import {
  FOLDER_NAME_TAKEN,
  type FolderRequests,
  ROOT_LABEL,
} from "../../../common/records/documents";
import { counted, toTitleCase } from "../../../common/text";
import { logger } from "../../app/log";
import { nameInLog } from "../../app/name-in-log";
import { answering, Refusal } from "../../app/refusal";
import { DocumentRepository } from "./document-repository";
import { FOLDER_NOT_FOUND, FolderRepository } from "./folder-repository";

const folders = new FolderRepository();
const documents = new DocumentRepository();

export const createFolder: FolderRequests["create"] = (name) =>
  answering("Unable to create folder. Please try again.", () => {
    const folder = folders.create(folderName(name));
    logger.info(`Document folder created: "${nameInLog(folder.name)}" (${folder.id})`);
    return { folder };
  });

export const renameFolder: FolderRequests["rename"] = (id, name) =>
  answering("Unable to rename folder. Please try again.", () => ({
    folder: folders.rename(id, folderName(name)),
  }));

export const deleteFolder: FolderRequests["delete"] = (id) =>
  answering("Unable to delete folder. Please try again.", () => {
    const count = folders.countFiles(id);
    if (count > 0) {
      const remaining = `${counted(count, "document")} remaining`;
      throw new Refusal(`Remove all documents from this folder first (${remaining}).`);
    }
    folders.deleteById(id);
    return {};
  });

export const listFoldersWithStats: FolderRequests["listFolders"] = () =>
  answering("Unable to load folders.", () => ({ folders: folders.listAllWithStats() }));

/** Without a folder, those in the vault's root. */
export const listFiles = (folderId: number | null) =>
  answering("Unable to load files.", () => ({ documents: documents.listActiveIn(folderId) }));

export const moveFile: FolderRequests["moveFile"] = (documentId, folderId) =>
  answering("Unable to move document. Please try again.", () => {
    const document = documents.getByUuid(documentId);
    if (document?.status !== "active") throw new Refusal("Document not found.");
    const target = folderId ?? null;
    if (target !== null && !folders.exists(target)) throw new Refusal(FOLDER_NOT_FOUND);
    if (document.folder_id === target) return { unchanged: true };
    documents.updateFolderId(document.id, target);
    logger.info(`Document ${documentId} moved to ${placeName(target)}`);
    return {};
  });

/** For the log. */
export function placeName(folderId: number | null): string {
  return folderId === null ? "vault root" : `folder ${folderId}`;
}

function folderName(given: string): string {
  const name = toTitleCase(given);
  if (!name) throw new Refusal("Folder name cannot be empty.");
  if (name === ROOT_LABEL) throw new Refusal(FOLDER_NAME_TAKEN);
  return name;
}
