/** One folder of the documents vault. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import {
  ROOT_LABEL,
  type VaultDocument,
  type VaultFolder,
} from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { track } from "../../shell/analytics";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { SearchField } from "../../shell/fields/search-field";
import { useFocusKept } from "../../shell/focus-return";
import { formatTimeAgo, formatTimestampLong } from "../../shell/formats/dates";
import { PAGE_TITLE_ID } from "../../shell/frame/layout";
import { MinimalistIcon } from "../../shell/icons";
import { Breadcrumb } from "../../shell/page/breadcrumb";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { useIdInAddress } from "../../shell/page/routing";
import { documentsService } from "../../shell/papers/documents-service";
import { useVaultReading } from "../../shell/papers/reading";
import { matchesSearch } from "../../shell/papers/vault-list";
import { vaultListLook } from "../../shell/papers/vault-rows";
import { DocumentManagerModal } from "../../shell/papers/viewer/document-viewer";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { usePages } from "../../shell/tables/pages";
import { ONLY_IN_APPLICATION } from "./documents-page";
import { useFileChanges } from "./file-changes";
import { MoveVaultDocumentDialog } from "./move-dialog";
import { useNewcomer } from "./newcomer";
import { VaultFileListItem } from "./vault-row";

/**
 * Has to stay equal to the vault's path in the route table, since the breadcrumb and the way back
 * from a missing folder both lead here.
 */
const VAULT = "/vault/documents";

/**
 * Settles what can be known without reading anything: whether this is the desktop shell, and
 * whether the address holds a usable id. Whether such a folder exists is found out by `Folder`.
 */
export function DocumentFolderPage() {
  const id = useIdInAddress("folderId");
  const content = () => {
    if (!isDesktopShell()) return <Typography variant="body2">{ONLY_IN_APPLICATION}</Typography>;
    if (!id) return <NotFound reason="This link may be invalid or the folder was removed." />;
    // Another folder begins with nothing of the last one.
    return <Folder key={id} id={id} />;
  };
  return <PageContainer>{content()}</PageContainer>;
}

/**
 * What is absent tells how far the reading came. Without `folders` the list itself failed; with
 * `folders` but no `documents`, either the folder isn't among them or its files couldn't be read,
 * and in the latter case `problems` says so.
 */
interface Read {
  folders?: readonly VaultFolder[];
  documents?: readonly VaultDocument[];
  problems: readonly string[];
}

const NOTHING_YET: Read = { problems: [] };

/**
 * Shows one folder from a single reading of the folder list and the folder's files. The whole list
 * is needed, not just this folder, because the move dialog offers the others as targets.
 */
function Folder({ id }: { id: number }) {
  // `id` can't change during this component's life, as the page gives it as the `key`, so each
  // reading is about the same folder.
  const { found, isLoading, load } = useVaultReading(() => readFolder(id), NOTHING_YET);
  const [search, setSearch] = useState("");
  // An id rather than the document, so the viewer gets its documents from the latest reading.
  const [viewed, setViewed] = useState<string | null>(null);
  const [moving, setMoving] = useState<VaultDocument | null>(null);
  const place = useFocusKept<HTMLDivElement>();

  useEffect(() => track("vault_document_folder_page_viewed"), []);

  const { folders = [], documents = [], problems } = found;
  // Narrows the list alone. The viewer below gets all `documents`, so from a found file one can
  // still reach those the search leaves out.
  const matching = documents.filter(({ originalFilename }) =>
    matchesSearch(search, originalFilename),
  );
  // Pages are counted over the matches, and a changed search begins anew, or one could be left on
  // a page that the shorter list no longer has.
  const pages = usePages(matching, { anewWith: [search] });
  const newcomer = useNewcomer(pages);
  // Emptying the search makes the whole folder the list again, which is why the newcomer's place
  // is sought in all documents of the new reading. The `documents` handed over there hides the
  // outer one, which was read before the file was added.
  const files = useFileChanges("folder", (addedId) => {
    if (!addedId) return load();
    setSearch("");
    load(({ documents = [] }) => newcomer.show(addedId, documents));
  });
  const addDocument = () => files.add(id);

  // Used in two places: alone when the folder itself is unknown, and above the list when just its
  // files couldn't be read.
  const notice = <UnreadNotice problems={problems} isLoading={isLoading} onRetry={() => load()} />;
  // Looked up afresh in each render, so name, count and date follow the latest reading. It is
  // undefined while nothing has been read and when the folder is gone.
  const folder = folders.find((candidate) => candidate.id === id);

  // Loading comes first, because until then the folder is missing merely for want of an answer.
  const content = () => {
    if (isLoading) return <Loading />;
    // A folder may be called gone when the list was read and doesn't have it. With a problem that
    // isn't known, so the notice with its retry is shown instead.
    if (!folder)
      return problems.length > 0 ? notice : <NotFound reason="This folder no longer exists." />;
    // At most one of the three parts below the notice appears. With 5 documents of which none
    // matches, it is the hint about the search; with no documents and no problem, the offer to add
    // one; with unread files, none of them, so the notice stands alone.
    return (
      <>
        <Header folder={folder} isAdding={files.isAdding} onAddDocument={addDocument} />
        <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
          <SearchField
            label={`Search documents in ${folder.name}`}
            placeholder="Search by name…"
            value={search}
            onChange={setSearch}
            sx={{ maxWidth: 400 }}
          />
          {notice}
          {matching.length > 0 && (
            <div>
              <Box sx={vaultListLook}>
                {pages.shown.map((doc) => (
                  <div key={doc.id} ref={newcomer.rowOf(doc.id)}>
                    <VaultFileListItem
                      doc={doc}
                      onOpen={setViewed}
                      onDownload={files.download}
                      onDelete={files.remove}
                      onMove={setMoving}
                    />
                  </div>
                ))}
              </Box>
              {pages.pager}
            </div>
          )}
          {documents.length > 0 && matching.length === 0 && (
            <EmptyState headline="No documents match your search. Try different keywords." />
          )}
          {documents.length === 0 && problems.length === 0 && (
            <EmptyState
              icon={<MinimalistIcon name="folder-open" strokeWidth={1.5} />}
              headline="No documents in this folder"
              description="Add PDFs, images, or other documents you want to keep in the vault."
              buttonText="Add document"
              isWorking={files.isAdding}
              onButtonClick={addDocument}
            />
          )}
        </Box>
      </>
    );
  };

  // The dialogs stand beside `content()`, not in it, so swapping the list for the loading sign
  // doesn't by itself take them away.
  return (
    <div {...place}>
      {content()}
      {folder && moving && (
        <MoveVaultDocumentDialog
          document={moving}
          from={{ folderId: id, label: folder.name }}
          folders={folders}
          onClose={() => setMoving(null)}
          onMoved={() => load()}
        />
      )}
      {folder && viewed && documents.length > 0 && (
        <DocumentManagerModal
          documents={documents}
          entityLabel={folder.name}
          headerIcon="folder"
          initialSelectedDocumentId={viewed}
          onDownload={files.download}
          onDelete={async (documentId) => {
            // `documents` is still the list from before the deletion here, so a length of 1 means
            // that the last document has just gone, and a length of 2 that one remains and the
            // viewer may stay.
            const isGone = await files.remove(documentId);
            // Else it would open by itself with the folder's next document.
            if (isGone && documents.length === 1) setViewed(null);
            // What shows next is decided when the folder has been read again.
            return false;
          }}
          onClose={() => setViewed(null)}
        />
      )}
    </div>
  );
}

/**
 * Asks for the folders first and for the files after that, since the files are of no use without a
 * known folder. An unsuccessful answer becomes an entry in `problems` instead of an exception, and
 * what was read before it is kept.
 */
async function readFolder(id: number): Promise<Read> {
  const list = await documentsService.listFolders();
  // Leaves `folders` out, and gives a problem in any case, so the page shows the notice and not
  // that the folder is gone.
  if (!list.success) return { problems: [list.error || "Unable to load folder."] };
  const { folders } = list;
  // No problem is reported: the list was read and the folder isn't in it, which the page takes as
  // proof that it no longer exists.
  if (!folders.some((folder) => folder.id === id)) return { folders, problems: [] };
  const files = await documentsService.listFolderFiles(id);
  // The folders are kept, so the heading, the search and the button for adding still appear with
  // the notice.
  if (!files.success) return { folders, problems: [files.error || "Unable to load files."] };
  return { folders, documents: files.documents, problems: [] };
}

interface HeaderProps {
  folder: VaultFolder;
  isAdding: boolean;
  onAddDocument(): void;
}

/**
 * The count comes from the folder's record and not from the documents read, so it is there even
 * when the files couldn't be read.
 */
function Header({ folder, isAdding, onAddDocument }: HeaderProps) {
  const { name, file_count, last_updated } = folder;
  return (
    <>
      <Breadcrumb list={{ name: ROOT_LABEL, path: VAULT }}>{name}</Breadcrumb>
      <Box sx={{ display: "flex", alignItems: "flex-start", gap: 2, mt: 1.5, mb: 3 }}>
        <Box sx={{ flex: 1, minWidth: 0 }}>
          <Typography
            variant="h2"
            component="h1"
            id={PAGE_TITLE_ID}
            sx={{ display: "flex", alignItems: "center", gap: 1, overflowWrap: "anywhere" }}
          >
            <MinimalistIcon name="folder-open" size="lg" style={{ flexShrink: 0 }} />
            {name}
          </Typography>
          <Tooltip title={formatTimestampLong(last_updated)} describeChild>
            <Typography variant="body2" sx={{ width: "fit-content" }}>
              {counted(file_count, "document")} · Updated {formatTimeAgo(last_updated)}
            </Typography>
          </Tooltip>
        </Box>
        <Button
          variant="contained"
          size="small"
          loading={isAdding}
          loadingPosition="start"
          startIcon={<MinimalistIcon name="plus" size="sm" />}
          onClick={onAddDocument}
        >
          Add document
        </Button>
      </Box>
    </>
  );
}

/**
 * Stands in for the whole page, including the heading, so its headline has to carry the page
 * title's id that `Header` otherwise gives.
 */
function NotFound({ reason }: { reason: string }) {
  const navigate = useNavigate();
  return (
    <EmptyState
      icon={<MinimalistIcon name="folder" strokeWidth={1.5} />}
      headline={<span id={PAGE_TITLE_ID}>Folder not found</span>}
      description={reason}
      buttonText="Back to Documents"
      onButtonClick={() => navigate(VAULT)}
    />
  );
}
