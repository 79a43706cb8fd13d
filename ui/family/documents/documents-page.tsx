/** The documents vault: its folders and the files outside of them, and a search through everything. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import {
  ROOT_LABEL,
  type VaultDocument,
  type VaultFolder,
} from "../../../common/records/documents";
import { track } from "../../shell/analytics";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { SearchField } from "../../shell/fields/search-field";
import { useFocusKept } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { formatDocumentsRootSummary } from "../../shell/papers/file-texts";
import { NewFolderDialog } from "../../shell/papers/folder-name-dialog";
import { useVaultReading } from "../../shell/papers/reading";
import { VaultAddMenu } from "../../shell/papers/vault-add-menu";
import {
  type FolderContents,
  readFolders,
  readVault,
  type VaultContents,
} from "../../shell/papers/vault-contents";
import { vaultListLook } from "../../shell/papers/vault-rows";
import { DocumentManagerModal } from "../../shell/papers/viewer/document-viewer";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { useSnackbar } from "../../shell/snackbar";
import { usePages } from "../../shell/tables/pages";
import { useFileChanges } from "./file-changes";
import { DeleteFolderDialog, RenameFolderDialog } from "./folder-dialogs";
import { MoveVaultDocumentDialog, type Place, ROOT } from "./move-dialog";
import { useNewcomer } from "./newcomer";
import { VaultDocumentsSearchResults } from "./search-results";
import { type FileActions, FolderRow, VaultFileListItem } from "./vault-row";

/**
 * The vault is mounted inside the desktop shell alone, so elsewhere its reading, its usage event
 * and its dialogs don't even begin; the heading then explains why nothing is listed.
 */
export function DocumentsPage() {
  return (
    <PageContainer>
      {isDesktopShell() ? (
        <Vault />
      ) : (
        <PageHeading title={ROOT_LABEL} subtitle={ONLY_IN_APPLICATION} />
      )}
    </PageContainer>
  );
}

/**
 * The folder page shows the same sentence when it is opened outside the desktop shell.
 */
export const ONLY_IN_APPLICATION = "The document vault is available only in the desktop app.";

/**
 * One value for all the dialogs, so two of them can't be open at once and each kind carries just
 * the data it needs. In `view`, `first` is the id of the document to begin with, which has to be
 * among `docs`.
 */
type Open =
  | { dialog: "new folder" }
  | { dialog: "rename" | "delete"; folder: VaultFolder }
  | { dialog: "move"; doc: VaultDocument; from: Place }
  | { dialog: "view"; docs: readonly VaultDocument[]; title: string; first: string };

/**
 * `folders` is absent here, not an empty list. That difference matters below: an absent list means
 * the folders are unknown, so moving isn't offered, while an empty one means there are none.
 */
const NOTHING_YET: VaultContents = { problems: [] };

/**
 * Everything shown comes from one reading of the vault. A change to a file or folder ends in
 * `load`, which reads it again; the state kept here is the search text and the open dialog. Files
 * inside folders are a second reading, done for a search.
 */
function Vault() {
  const { found: vault, isLoading, load } = useVaultReading(readVault, NOTHING_YET);
  const [search, setSearch] = useState("");
  const [open, setOpen] = useState<Open | null>(null);
  const place = useFocusKept<HTMLDivElement>();
  const adding = useFocusKept<HTMLDivElement>();
  const navigate = useNavigate();

  useEffect(() => track("vault_documents_page_viewed"), []);

  const { folders = [], rootFiles = [], problems } = vault;
  // Blanks alone don't count as a search, so typing a space neither reads the folders nor replaces
  // the plain list.
  const isSearching = search.trim() !== "";
  // Waits until the vault itself has been read, or the folders would be asked for by an outdated
  // list and then once more by the new one.
  const contents = useFolderContents(vault, isSearching && !isLoading);
  // Folders and root files share one run of pages, folders first. With 3 folders and 20 files the
  // first file is at index 3. Whoever looks up a row's page has to use this same order, as
  // `newcomer.show` does below.
  const pages = usePages<VaultFolder | VaultDocument>([...folders, ...rootFiles], {
    anewWith: [search],
  });
  const newcomer = useNewcomer(pages);

  // An added document is revealed in the plain list, so the search is cleared first. Its place is
  // sought in what `load` hands over, because the `folders` and `rootFiles` of this render were
  // read before the document was there. Without an id, as after a deletion, reading again is
  // enough.
  const files = useFileChanges("documents_root", (addedId) => {
    if (!addedId) return load();
    setSearch("");
    load(({ folders = [], rootFiles = [] }) => newcomer.show(addedId, [...folders, ...rootFiles]));
  });
  // Serves both the rows and the viewer. The viewer holds its own list of documents, which a new
  // reading doesn't touch, so a deleted one has to be taken out here. Of two documents, deleting
  // one leaves the viewer open with the other; deleting that too leaves none, and the viewer
  // closes.
  const remove = async (id: string) => {
    const isGone = await files.remove(id);
    if (isGone)
      setOpen((last) => {
        // The deletion took time, so this goes by what is open now: a viewer closed in the
        // meantime stays closed, and another dialog is left alone.
        if (last?.dialog !== "view") return last;
        const docs = last.docs.filter((doc) => doc.id !== id);
        return docs.length > 0 ? { ...last, docs } : null;
      });
    return isGone;
  };
  const addDocument = () => files.add(null);

  // Compares the objects themselves, so `doc` must come from the present reading. While no folder
  // contents are read, every document counts as lying in the root, which is right for the plain
  // list, as its files are the root's.
  const placeOf = (doc: VaultDocument): Place => {
    const folder = folders.find(({ id }) => contents?.files.get(id)?.includes(doc));
    return folder ? { folderId: folder.id, label: folder.name } : ROOT;
  };
  // What a row of the plain list can do. Search results take over all of it but `onOpen`, since a
  // file they found may lie in a folder and would be missing from `rootFiles`.
  const actions: FileActions = {
    onOpen: (id) => setOpen({ dialog: "view", docs: rootFiles, title: ROOT.label, first: id }),
    onDownload: files.download,
    onDelete: remove,
    // Where it could go is unknown without the folders.
    onMove: vault.folders && ((doc) => setOpen({ dialog: "move", doc, from: placeOf(doc) })),
  };

  // Looks through the root and all folders that were read, then opens the viewer with the found
  // document alone, titled with the place where it lies. An id that is nowhere to be found opens
  // nothing.
  const openFound = (id: string) => {
    const everywhere = [rootFiles, ...(contents?.files.values() ?? [])].flat();
    const doc = everywhere.find((candidate) => candidate.id === id);
    if (doc) setOpen({ dialog: "view", docs: [doc], title: placeOf(doc).label, first: id });
  };

  // The order of these cases matters. Before the first reading both lists are empty by default, so
  // loading has to be ruled out before the vault can be called empty. An empty vault comes before
  // the search, so it offers to add a document even while a search text is there.
  const list = () => {
    if (isLoading || (isSearching && !contents)) return <Loading />;
    if (folders.length === 0 && rootFiles.length === 0)
      // Nobody knows whether there is nothing while something couldn't be read.
      return (
        problems.length === 0 && (
          <EmptyVault isAdding={files.isAdding} onAddDocument={addDocument} />
        )
      );
    if (isSearching && contents)
      return (
        <VaultDocumentsSearchResults
          rootFiles={rootFiles}
          folders={folders}
          folderFiles={contents}
          searchQuery={search}
          {...actions}
          onOpen={openFound}
        />
      );
    return (
      <div>
        <Box sx={vaultListLook}>
          {pages.shown.map((entry) =>
            "file_count" in entry ? (
              <FolderRow
                key={entry.id}
                folder={entry}
                onOpen={() => navigate(`/vault/documents/${entry.id}`)}
                onRename={() => setOpen({ dialog: "rename", folder: entry })}
                onDelete={() => setOpen({ dialog: "delete", folder: entry })}
              />
            ) : (
              <div key={entry.id} ref={newcomer.rowOf(entry.id)}>
                <VaultFileListItem doc={entry} {...actions} />
              </div>
            ),
          )}
        </Box>
        <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between" }}>
          <Typography variant="body2">
            {problems.length === 0 && formatDocumentsRootSummary(folders.length, rootFiles.length)}
          </Typography>
          {pages.pager}
        </Box>
      </div>
    );
  };
  const close = () => setOpen(null);

  return (
    <>
      <PageHeading
        title={ROOT_LABEL}
        subtitle="Organize Insurance Policies, KYC documents, Property Deeds, and more in one place."
      >
        <div {...adding}>
          <VaultAddMenu
            isAdding={files.isAdding}
            onAddDocument={addDocument}
            onAddFolder={() => setOpen({ dialog: "new folder" })}
          />
        </div>
      </PageHeading>
      <Box {...place} sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
        <SearchField
          label="Search documents and folders by name"
          placeholder="Search by name…"
          value={search}
          onChange={setSearch}
          sx={{ maxWidth: 400 }}
        />
        <UnreadNotice
          problems={[...problems, ...((isSearching && contents?.problems.values()) || [])]}
          isLoading={isLoading}
          onRetry={() => load()}
        />
        {list()}
        {open?.dialog === "new folder" && (
          <NewFolderDialog
            onFailed={() => track("vault_folder_create_failed")}
            onClose={close}
            onDone={() => {
              track("vault_folder_created");
              load();
            }}
          />
        )}
        {open?.dialog === "rename" && (
          <RenameFolderDialog folder={open.folder} onClose={close} onDone={() => load()} />
        )}
        {open?.dialog === "delete" && (
          <DeleteFolderDialog folder={open.folder} onClose={close} onDone={() => load()} />
        )}
        {open?.dialog === "move" && (
          <MoveVaultDocumentDialog
            document={open.doc}
            from={open.from}
            folders={folders}
            onClose={close}
            onMoved={() => load()}
          />
        )}
        {open?.dialog === "view" && (
          <DocumentManagerModal
            documents={open.docs}
            entityLabel={open.title}
            headerIcon="folder"
            initialSelectedDocumentId={open.first}
            onDownload={files.download}
            onDelete={remove}
            onClose={close}
          />
        )}
      </Box>
    </>
  );
}

/** The files inside the folders, read when somebody first searches the vault as it is now. */
function useFolderContents(vault: VaultContents, isWanted: boolean): FolderContents | null {
  // `of` is the vault these contents belong to, kept beside them to tell when they are outdated.
  const [read, setRead] = useState<{ of: VaultContents; contents: FolderContents } | null>(null);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  // Compared by identity: once a reading brings another vault object, the contents no longer
  // count, even if both list the same folders.
  const isRead = read?.of === vault;
  useEffect(() => {
    if (!isWanted || isRead) return;
    latest.ask(
      readFolders(vault.folders ?? []),
      (contents) => {
        // Each folder that couldn't be read is announced once, when the answer comes. The problems
        // also stay in `contents`, from where the notice above the list and the search results
        // take them.
        for (const problem of contents.problems.values()) showSnackbar(problem, "error");
        setRead({ of: vault, contents });
      },
      () => {},
    );
    // Lets go of a reading under way when the vault changes, the search is emptied or the page is
    // left. Nothing has been stored by then, so the next search asks again.
    return latest.drop;
  }, [vault, isWanted, isRead, latest, showSnackbar]);
  // Outdated contents are answered as null, which the list shows as loading instead of offering
  // files that may have moved or gone.
  return isRead ? read.contents : null;
}

function EmptyVault(props: { isAdding: boolean; onAddDocument(): void }) {
  return (
    <EmptyState
      icon={<MinimalistIcon name="folder-open" strokeWidth={1.5} />}
      headline="No folders or documents yet"
      description="Create a folder or add a document at the top level. Open a folder to add documents inside it."
      buttonText="Add document"
      isWorking={props.isAdding}
      onButtonClick={props.onAddDocument}
    />
  );
}
