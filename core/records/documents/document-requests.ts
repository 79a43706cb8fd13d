/** What the window asks about documents and their folders. */
import { type Feature, pickedPath, type RequestHandlers } from "../../app/requests";
import { atSessionMoment } from "../../notices/session-moments";
import { ensureFirstRunDefaults } from "../first-run-defaults";
import { saveToFile } from "./document-export";
import { getDocumentContent } from "./document-store";
import {
  addToVault,
  attachDocumentsToEntity,
  getDocumentsForEntity,
  removeAttachment,
  removeFromVault,
} from "./document-vault";
import {
  createFolder,
  deleteFolder,
  listFiles,
  listFoldersWithStats,
  moveFile,
  renameFolder,
} from "./folder-service";

const document: RequestHandlers<"document"> = {
  list: getDocumentsForEntity,
  attachToEntity: attachDocumentsToEntity,
  getContent: getDocumentContent,
  remove: removeAttachment,
  saveToFile,
};

const documentFolder: Feature["requests"]["documentFolder"] = {
  listFolders: listFoldersWithStats,
  listRootFiles: () => listFiles(null),
  listFolderFiles: listFiles,
  create: createFolder,
  rename: renameFolder,
  delete: deleteFolder,
  addToRoot: (path) => addToVault(pickedPath(path), null),
  addToFolder: (path, folderId) => addToVault(pickedPath(path), folderId),
  removeFile: removeFromVault,
  moveFile,
};

export const documents: Feature = {
  requests: { document, documentFolder },
  start: () => void atSessionMoment("first-run-ended", ensureFirstRunDefaults),
};
