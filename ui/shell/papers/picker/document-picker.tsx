/** Chooses documents anywhere in the vault, and brings in what isn't there yet. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useMemo, useState } from "react";
import { ATTACH_DOCUMENTS_TO_ENTITY_MAX } from "../../../../common/records/documents";
import { SearchField } from "../../fields/search-field";
import { UnreadNotice } from "../../records/unread-notice";
import { useSnackbar } from "../../snackbar";
import { usePages } from "../../tables/pages";
import { NewFolderDialog } from "../folder-name-dialog";
import { useVaultReading } from "../reading";
import { VaultAddMenu } from "../vault-add-menu";
import { buildVaultListModel, vaultListHasContent, vaultListPage } from "../vault-list";
import { useClosedFolders, VaultListView } from "../vault-list-view";
import { AddDocumentDialog } from "./add-document-dialog";
import { PickerRow } from "./picker-row";
import { type Newcomer, NOTHING_YET, placeOf, readWholeVault } from "./whole-vault";

/**
 * The selection belongs to the caller. The picker only proposes a new list and shows what comes
 * back as `selectedIds`.
 */
interface VaultDocumentPickerProps {
  alreadyLinkedDocumentIds: readonly string[];
  /** In the order in which they were chosen. */
  selectedIds: readonly string[];
  onSelectedIdsChange(ids: readonly string[]): void;
  maxSelectable?: number;
}

/**
 * The vault is read whole, and search and paging then work on what is in memory: `found` becomes a
 * model, the model a page of entries, and the entries decide which folder is open. Typing in the
 * search field therefore reads nothing anew.
 */
export function VaultDocumentPicker(props: VaultDocumentPickerProps) {
  const { alreadyLinkedDocumentIds, selectedIds, onSelectedIdsChange } = props;
  const { maxSelectable = ATTACH_DOCUMENTS_TO_ENTITY_MAX } = props;
  const [search, setSearch] = useState("");
  const [adding, setAdding] = useState<"document" | "folder" | null>(null);
  /** The folder that opens as soon as it is on the page. */
  const [awaited, setAwaited] = useState<number | null>(null);
  // Stays set after the newcomer was shown, until another one takes its place.
  const [revealed, setRevealed] = useState<Newcomer | null>(null);
  const { showSnackbar } = useSnackbar();

  const { found, isLoading, load } = useVaultReading(readWholeVault, NOTHING_YET);
  const { rootFiles, folders, contents, problems } = found;
  // The memo is needed for more than speed. `useClosedFolders` compares `entries` by identity, so
  // a model built anew on each render would close the user's folders again and set state on every
  // pass.
  const model = useMemo(
    () => buildVaultListModel(rootFiles, folders, contents.files, search),
    [rootFiles, folders, contents, search],
  );
  // Pages are counted in files. Folders that show no file take no slot, so a vault of empty
  // folders has no slots and shows no pager.
  const { page, size, turnTo, pager } = usePages(model.fileSlots, { anewWith: [search] });
  const entries = useMemo(() => vaultListPage(model, page, size), [model, page, size]);
  // Called whenever `entries` is another list, to name the one folder that starts open. With
  // folders 3 and 7 on the page, an awaited 7 opens 7; an awaited 9 opens 3 and goes on waiting; a
  // page without folders opens none.
  const [closed, setClosed] = useClosedFolders(entries, folders, () => {
    const onPage = entries.flatMap((entry) => (entry.kind === "folder" ? entry.folder.id : []));
    if (awaited === null || !onPage.includes(awaited)) return onPage[0] ?? null;
    // Used up once it has opened, or coming back to this page later would open it again in place
    // of the first folder. This sets state during rendering, which React allows for a component's
    // own state.
    setAwaited(null);
    return awaited;
  });

  // Taking a file out works at the limit too. With a limit of 2 and two chosen, a third tick
  // changes nothing and only brings the warning.
  const toggle = (id: string) => {
    if (selectedIds.includes(id)) onSelectedIdsChange(selectedIds.filter((other) => other !== id));
    else if (selectedIds.length < maxSelectable) onSelectedIdsChange([...selectedIds, id]);
    else showSnackbar(`You can attach at most ${maxSelectable} files at once.`, "warning");
  };

  // The search is cleared first because the newcomer might not match it, and because `placeOf`
  // counts pages for an empty query.
  const showNewcomer = (newcomer: Newcomer) => {
    setSearch("");
    // The place is worked out from the `vault` handed over here, as `found` in this closure is
    // still the reading from before the newcomer was added. Setting the folder and the page along
    // with the new reading lets the right folder open on the right page.
    load((vault) => {
      const place = placeOf(newcomer, vault, size);
      setRevealed(newcomer);
      setAwaited(place?.folderId ?? null);
      // Without a place, such as when the newcomer's folder couldn't be read, no page is turned
      // and no folder is awaited.
      if (place) turnTo(place.page);
    });
  };

  // The order of the cases matters: a list that could be read in part is still shown, and the
  // texts about emptiness come last, when the reading is done and had no problems.
  const list = () => {
    if (isLoading) return <CircularProgress aria-label="Loading" sx={middle} />;
    if (vaultListHasContent(model))
      return (
        <VaultListView
          entries={entries}
          query={search}
          problems={contents.problems}
          closed={closed}
          onClosedChange={setClosed}
          revealed={revealed}
          row={(doc, isInFolder) => (
            <PickerRow
              key={doc.id}
              doc={doc}
              isInFolder={isInFolder}
              isAttached={alreadyLinkedDocumentIds.includes(doc.id)}
              isSelected={selectedIds.includes(doc.id)}
              onToggle={() => toggle(doc.id)}
            />
          )}
        />
      );
    // Nobody knows whether there is nothing while something couldn't be read.
    if (problems.length > 0) return null;
    // Looks at the unfiltered reading, to tell an empty vault from a search without results. Files
    // in folders need no check, as there can be none without a folder.
    const isEmpty = folders.length === 0 && rootFiles.length === 0;
    return (
      <Typography variant="body2" sx={[middle, { px: 3, textAlign: "center" }]}>
        {isEmpty
          ? "Your vault is empty. Use Add above to upload a document or create a folder."
          : "No files or folders match your search. Try different keywords."}
      </Typography>
    );
  };

  return (
    <Box sx={{ display: "grid", gap: 1.5 }}>
      <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
        <Typography variant="body2" aria-label="Location: Vault, Documents" role="group">
          Vault / <strong>Documents</strong>
        </Typography>
        <Tooltip title="Add files to the Vault." describeChild>
          <span>
            <VaultAddMenu
              onAddDocument={() => setAdding("document")}
              onAddFolder={() => setAdding("folder")}
            />
          </span>
        </Tooltip>
      </Box>
      <SearchField label="Search by name" value={search} onChange={setSearch} />
      <UnreadNotice problems={problems} isLoading={isLoading} onRetry={() => load()} />
      <Box sx={box}>{list()}</Box>
      {!isLoading && model.fileSlots.length > 0 && pager}
      {adding === "folder" && (
        <NewFolderDialog onClose={() => setAdding(null)} onDone={({ id }) => showNewcomer(id)} />
      )}
      {adding === "document" && (
        <AddDocumentDialog
          folders={folders}
          onClose={() => setAdding(null)}
          onAdded={(documentId) => {
            // A document that is chosen or linked already must not be added again, or its id would
            // stand in the selection twice.
            const isChosen = [...selectedIds, ...alreadyLinkedDocumentIds].includes(documentId);
            // At the limit the new document is left unticked, without a warning, but it is still
            // brought into view below.
            if (!isChosen && selectedIds.length < maxSelectable)
              onSelectedIdsChange([...selectedIds, documentId]);
            showNewcomer(documentId);
          }}
        />
      )}
    </Box>
  );
}

/**
 * Automatic margins on all sides centre the spinner or the text, because the box around them is a
 * flex container.
 */
const middle = { m: "auto" };

/** As high with few files as with many, so that nothing around it moves. */
const box = ({ palette, custom }: Theme) => ({
  display: "flex",
  flexDirection: "column",
  height: "clamp(160px, 100vh - 420px, 380px)",
  overflowY: "auto",
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
  "&& > * + *": { borderTop: `1px solid ${palette.divider}` },
});
