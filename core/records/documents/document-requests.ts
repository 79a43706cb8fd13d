/** What the window asks about documents and their folders. */
import { type Feature, notBuiltYet } from "../../app/requests";
import {
  createFolder,
  deleteFolder,
  listFiles,
  listFoldersWithStats,
  moveFile,
  renameFolder,
} from "./folder-service";

export const documents: Feature = {
  requests: {
    document: notBuiltYet,
    documentFolder: {
      listFolders: listFoldersWithStats,
      create: createFolder,
      rename: renameFolder,
      delete: deleteFolder,
      listRootFiles: () => listFiles(null),
      listFolderFiles: listFiles,
      moveFile,
      addToRoot: notBuiltYet,
      addToFolder: notBuiltYet,
      removeFile: notBuiltYet,
    },
  },
};
