/** The household's papers and their folders: for their own pages, and wherever a paper is attached. */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import { buildFacade, failure, unavailable } from "../bridge/facade";

/**
 * The selector yields nothing where the bridge has no folder group. The table has to use the names
 * that `folderOperations` gives out, so `createFolder` and not `create`; each entry pairs a text
 * for failures with the shared `unavailable`.
 */
export const documentsService = buildFacade(
  "DocumentsApiService",
  (api) => api.documentFolder && folderOperations(api.documentFolder),
  {
    listFolders: { fails: failure("Unable to load folders."), outside: unavailable },
    listRootFiles: { fails: failure("Unable to load documents."), outside: unavailable },
    listFolderFiles: { fails: failure("Unable to load documents."), outside: unavailable },
    createFolder: { fails: failure("Unable to create folder."), outside: unavailable },
    renameFolder: { fails: failure("Unable to rename folder."), outside: unavailable },
    deleteFolder: { fails: failure("Unable to delete folder."), outside: unavailable },
    addToRoot: { fails: failure("Unable to add document."), outside: unavailable },
    addToFolder: { fails: failure("Unable to add document."), outside: unavailable },
    removeFile: { fails: failure("Unable to remove document."), outside: unavailable },
    moveFile: { fails: failure("Unable to move document."), outside: unavailable },
  },
);

/** The group's names alone don't say that they are about folders. */
function folderOperations(group: BridgeApi["documentFolder"]) {
  // Only these three get other names; the rest, such as `moveFile`, pass through as they are.
  // `delete` is a reserved word and couldn't become a variable without a new name.
  const { create: createFolder, rename: renameFolder, delete: deleteFolder, ...others } = group;
  // The functions now hang on a new object, so they can't count on `group` being their `this`.
  return { ...others, createFolder, renameFolder, deleteFolder };
}
