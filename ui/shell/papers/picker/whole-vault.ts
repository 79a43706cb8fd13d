/** Everything that the vault holds, read at once. */
import { useEffect, useState } from "react";
import type { VaultDocument, VaultFolder } from "../../../../common/records/documents";
import { isDesktopShell } from "../../bridge/desktop-shell";
import { useLatestAnswer } from "../../latest-answer";
import { useSnackbar } from "../../snackbar";
import { type FolderContents, readFolders, readVault } from "../vault-contents";
import {
  buildVaultListModel,
  findAnchorForEmptyFolder,
  findGlobalFileIndexForDocumentId,
  pageIndexForEmptyFolderAnchor,
  sortVaultFolders,
} from "../vault-list";

export interface WholeVault {
  rootFiles: readonly VaultDocument[];
  /** By name. */
  folders: readonly VaultFolder[];
  contents: FolderContents;
  /** Why something isn't there. */
  problems: readonly string[];
}

const NOTHING: WholeVault = {
  rootFiles: [],
  folders: [],
  contents: { files: new Map(), problems: new Map() },
  problems: [],
};

/** A folder or document that was just added, and is to be shown. */
export type Newcomer = VaultFolder["id"] | VaultDocument["id"];

/** `onRead` follows each reading. */
export function useWholeVault(onRead: (vault: WholeVault, newcomer?: Newcomer) => void) {
  const [vault, setVault] = useState(NOTHING);
  const [isLoading, setLoading] = useState(isDesktopShell);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  const load = (newcomer?: Newcomer) => {
    setLoading(true);
    latest.ask(
      readWholeVault(),
      (found) => {
        for (const problem of [...found.problems, ...found.contents.problems.values()])
          showSnackbar(problem, "error");
        setVault(found);
        setLoading(false);
        onRead(found, newcomer);
      },
      // The service makes an answer of every failure.
      () => {},
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the dialog opens
  useEffect(() => {
    if (isDesktopShell()) load();
  }, []);
  return { vault, isLoading, load };
}

async function readWholeVault(): Promise<WholeVault> {
  const { folders = [], rootFiles = [], problems } = await readVault();
  return {
    rootFiles,
    folders: sortVaultFolders(folders),
    contents: await readFolders(folders),
    problems,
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
  if (typeof newcomer === "number") {
    const anchor = findAnchorForEmptyFolder(newcomer, emptiesBeforeFileIndex);
    if (anchor === null) return null;
    const page = pageIndexForEmptyFolderAnchor(anchor, fileSlots.length, pageSize);
    return { page, folderId: newcomer };
  }
  const index = findGlobalFileIndexForDocumentId(fileSlots, newcomer);
  const slot = index === null ? undefined : fileSlots[index];
  if (index === null || !slot) return null;
  return {
    page: Math.floor(index / pageSize),
    folderId: slot.kind === "root" ? null : slot.folder.id,
  };
}
