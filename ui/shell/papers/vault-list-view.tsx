/** One page of the whole vault: files outside any folder, then folders that open to their files. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Typography from "@mui/material/Typography";
import { Fragment, type ReactNode, useState } from "react";
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { MinimalistIcon } from "../icons";
import { emptyFolderNote, toggleVaultFolder, type VaultListEntry } from "./vault-list";
import { VaultRowText, vaultRowLook } from "./vault-rows";

interface VaultListViewProps {
  entries: readonly VaultListEntry[];
  query: string;
  /** Why the files of some folders couldn't be read. */
  problems: ReadonlyMap<number, string>;
  /**
   * A folder that isn't in this set is open, one that the set knows nothing about included.
   */
  closed: ReadonlySet<number>;
  onClosedChange(closed: ReadonlySet<number>): void;
  /** The file or folder that comes into view by itself. */
  revealed?: string | number | null;
  row(doc: VaultDocument, isInFolder: boolean): ReactNode;
}

/**
 * Keeps no state of its own: a click on a folder hands the whole new set to `onClosedChange`, and
 * the caller passes it back as `closed`.
 */
export function VaultListView(props: VaultListViewProps) {
  const { entries, query, problems, closed, onClosedChange, revealed, row } = props;
  // The wrapper carries the ref, so what `row` returns doesn't have to accept one.
  const file = (doc: VaultDocument, isInFolder: boolean) => (
    <div key={doc.id} ref={doc.id === revealed ? reveal : undefined}>
      {row(doc, isInFolder)}
    </div>
  );
  return entries.map((entry) => {
    if (entry.kind === "file") return file(entry.doc, false);
    // `fileCount` counts files found, which is 0 for a folder that couldn't be read. The caption
    // then takes the folder's own `file_count`, and the problem stands where the files would be.
    const { folder, docs, fileCount } = entry;
    const isOpen = !closed.has(folder.id);
    return (
      <Fragment key={folder.id}>
        <ButtonBase
          ref={folder.id === revealed ? reveal : undefined}
          aria-expanded={isOpen}
          onClick={() => onClosedChange(toggleVaultFolder(closed, folder.id, entries))}
          sx={vaultRowLook}
        >
          <MinimalistIcon name={isOpen ? "chevron-down" : "chevron-right"} size="sm" />
          <VaultRowText
            kind="folder"
            name={folder.name}
            caption={counted(problems.has(folder.id) ? folder.file_count : fileCount, "file")}
          />
        </ButtonBase>
        {isOpen && docs.map((doc) => file(doc, true))}
        {isOpen && docs.length === 0 && (
          <Box sx={{ pl: 5.5, pr: 2, py: 1.25 }}>
            <Typography variant="body2">
              {problems.get(folder.id) ?? emptyFolderNote(folder, query)}
            </Typography>
          </Box>
        )}
      </Fragment>
    );
  });
}

/**
 * Must stay one function outside the component. React calls a ref again when it is given another
 * function, so one written inline would scroll back to the newcomer on every render. It gets null
 * when the element goes, and "nearest" moves nothing that is in full view.
 */
export const reveal = (element: HTMLElement | null) =>
  element?.scrollIntoView({ block: "nearest" });

/**
 * Which folders are closed. Whenever `shown` is another list, all are but one; after that the user
 * opens and closes them.
 */
export function useClosedFolders(
  shown: unknown,
  folders: readonly VaultFolder[],
  firstOpen: () => number | null,
) {
  // Takes in all folders, not just those on the page. For folders 1, 2 and 3, opening 2 gives the
  // set of 1 and 3, and null closes all three.
  const closedBut = (open: number | null) =>
    new Set(folders.map(({ id }) => id).filter((id) => id !== open)) as ReadonlySet<number>;
  const [groups, setGroups] = useState(() => ({ of: shown, closed: closedBut(firstOpen()) }));
  let { closed } = groups;
  // Done while rendering and not in an effect, so a new page doesn't appear first with the old
  // folders open. Storing `shown` ends it after one pass, provided that the caller keeps the
  // list's identity between renders.
  if (groups.of !== shown) {
    closed = closedBut(firstOpen());
    setGroups({ of: shown, closed });
  }
  // Ties the user's choice to the list now shown, so it holds until another list comes.
  return [closed, (closed: ReadonlySet<number>) => setGroups({ of: shown, closed })] as const;
}
