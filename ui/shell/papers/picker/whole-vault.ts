/** Everything that the vault holds, read at once. */
import type { VaultDocument, VaultFolder } from "../../../../common/records/documents";
import { type FolderContents, readFolders, readVault } from "../vault-contents";
import {
  buildVaultListModel,
  findAnchorForEmptyFolder,
  findGlobalFileIndexForDocumentId,
  pageIndexForEmptyFolderAnchor,
  sortVaultFolders,
} from "../vault-list";

interface WholeVault {
  rootFiles: readonly VaultDocument[];
  /** By name. */
  folders: readonly VaultFolder[];
  contents: FolderContents;
  /** Why something isn't there. */
  problems: readonly string[];
}

/**
 * Has the shape of a real reading, so the picker can build its model before the first answer is
 * there.
 */
export const NOTHING_YET: WholeVault = {
  rootFiles: [],
  folders: [],
  contents: { files: new Map(), problems: new Map() },
  problems: [],
};

/** A folder or document that was just added, and is to be shown. */
export type Newcomer = VaultFolder["id"] | VaultDocument["id"];

/**
 * Goes in two steps, since the folders must be known before their files can be asked for. A list
 * that couldn't be read becomes an empty one, and `problems` is what tells it from a list that is
 * really empty.
 */
export async function readWholeVault(): Promise<WholeVault> {
  const { folders = [], rootFiles = [], problems } = await readVault();
  const contents = await readFolders(folders);
  return {
    rootFiles,
    folders: sortVaultFolders(folders),
    contents,
    problems: [...problems, ...contents.problems.values()],
  };
}

/** Where somebody who searches for nothing finds it. */
export function placeOf(newcomer: Newcomer, vault: WholeVault, pageSize: number) {
  const { rootFiles, folders, contents } = vault;
  const { fileSlots, emptiesBeforeFileIndex } = buildVaultListModel(
    rootFiles,
    folders,
    contents.files,
    "",
  );
  // Folder ids are numbers and document ids are strings, so the type alone tells which was added.
  if (typeof newcomer === "number") {
    const anchor = findAnchorForEmptyFolder(newcomer, emptiesBeforeFileIndex);
    // Only folders that show no file have an anchor, so a folder with files gets no place here.
    if (anchor === null) return null;
    const page = pageIndexForEmptyFolderAnchor(anchor, fileSlots.length, pageSize);
    return { page, folderId: newcomer };
  }
  const index = findGlobalFileIndexForDocumentId(fileSlots, newcomer);
  const slot = index === null ? undefined : fileSlots[index];
  if (index === null || !slot) return null;
  // With ten files to a page, the file at index 12 is on page 1, counted from 0. A file outside
  // any folder needs none opened, hence the null.
  return {
    page: Math.floor(index / pageSize),
    folderId: slot.kind === "root" ? null : slot.folder.id,
  };
}
