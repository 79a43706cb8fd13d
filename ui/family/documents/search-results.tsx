/** What a search through the whole vault has found, each file under its folder. */
import Box from "@mui/material/Box";
import { useMemo } from "react";
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import { EmptyState } from "../../shell/page/empty-state";
import type { FolderContents } from "../../shell/papers/vault-contents";
import {
  buildVaultListModel,
  firstSearchResultFolderId,
  sortVaultFolders,
  vaultListHasContent,
  vaultListPage,
} from "../../shell/papers/vault-list";
import { useClosedFolders, VaultListView } from "../../shell/papers/vault-list-view";
import { vaultListLook } from "../../shell/papers/vault-rows";
import { usePages } from "../../shell/tables/pages";
import { type FileActions, VaultFileListItem } from "./vault-row";

/**
 * Besides the actions for each row, it needs the files of the root and of the folders from the
 * same reading, or a file could appear under the wrong folder.
 */
interface VaultDocumentsSearchResultsProps extends FileActions {
  rootFiles: readonly VaultDocument[];
  folders: readonly VaultFolder[];
  folderFiles: FolderContents;
  searchQuery: string;
}

export function VaultDocumentsSearchResults(props: VaultDocumentsSearchResultsProps) {
  // What is left in `actions` goes to every row as it is.
  const { rootFiles, folders, folderFiles, searchQuery, ...actions } = props;
  // Sorting and matching run again when the files, the folders or the query change, not when a
  // folder is merely opened or closed.
  const model = useMemo(
    () => buildVaultListModel(rootFiles, sortVaultFolders(folders), folderFiles.files, searchQuery),
    [rootFiles, folders, folderFiles, searchQuery],
  );
  // Pages are counted in file slots, so `vaultListPage` needs the same `page` and `size` to cut
  // the entries.
  const { page, size, pager } = usePages(model.fileSlots, { anewWith: [searchQuery] });
  const [closed, setClosed] = useClosedFolders(model, folders, () =>
    firstSearchResultFolderId(model),
  );

  // The model decides whether anything was found; unread folders keep the page from claiming that
  // nothing was.
  if (!vaultListHasContent(model))
    // Nobody knows whether there is nothing while something couldn't be read.
    return folderFiles.problems.size > 0 ? null : (
      <EmptyState headline="No folders or documents match your search. Try different keywords." />
    );
  // With no file slots there is nothing to page through, so the pager is left out.
  return (
    <div>
      <Box sx={vaultListLook}>
        <VaultListView
          entries={vaultListPage(model, page, size)}
          query={searchQuery}
          problems={folderFiles.problems}
          closed={closed}
          onClosedChange={setClosed}
          row={(doc, isInFolder) => (
            <VaultFileListItem doc={doc} nestedInFolder={isInFolder} {...actions} />
          )}
        />
      </Box>
      {model.fileSlots.length > 0 && pager}
    </div>
  );
}
