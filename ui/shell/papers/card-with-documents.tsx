/**
 * Gives the card of a record its documents. Around the card stands the wrapper; where the card wants
 * them, at its foot, it places `CardDocuments`:
 *
 *     <CardWithDocuments table="passports" id={passport.id} title="Passport">
 *       <PassportCard />
 *     </CardWithDocuments>
 */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import {
  createContext,
  type ReactNode,
  Suspense,
  useContext,
  useEffect,
  useEffectEvent,
  useState,
} from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { EntityTableName } from "../../../common/records/documents";
import { desktopBridge } from "../bridge/desktop-shell";
import { logger } from "../bridge/logger";
import { useInView } from "../in-view";
import { screen } from "../page/routing";
import { useSnackbar } from "../snackbar";
import { EntityDocumentFooter } from "./document-footer";
import { useDocumentList } from "./document-list";
import { useDocumentDownload } from "./download";

const AttachVaultDocumentsDialog = screen(
  async () => (await import("./picker/attach-dialog")).AttachVaultDocumentsDialog,
);
const DocumentManagerModal = screen(
  async () => (await import("./viewer/document-viewer")).DocumentManagerModal,
);

interface CardWithDocumentsProps {
  /** Where the record lies. */
  table: EntityTableName;
  id: number;
  /** What people call it: its display name, or "PAN". */
  title: string;
  onAttached?(count: number): void;
  onAttachFailed?(): void;
  children: ReactNode;
}

/** What the wrapper tells its card. */
const Papers = createContext<{ foot: ReactNode; count: number }>({ foot: null, count: 0 });

export function CardWithDocuments(props: CardWithDocumentsProps) {
  const { table, id, title, onAttached, onAttachFailed, children } = props;
  // A page can have hundreds of cards, and their questions would hold up all others.
  const [isSeen, setSeen] = useState(false);
  const { documents, error, refetch } = useDocumentList(table, id, isSeen);
  const [isAttaching, setAttaching] = useState(false);
  const [viewed, setViewed] = useState<string | null>(null);
  const detach = useDetaching(table, id, refetch);
  const download = useDocumentDownload("Failed to save document. Please try again.");

  const foot = (
    <Strip onSeen={() => setSeen(true)}>
      {documents && (
        <EntityDocumentFooter
          documents={documents}
          onAttach={() => setAttaching(true)}
          onViewAll={setViewed}
        />
      )}
      {error && (
        <Typography variant="caption" component="p" sx={{ py: 0.75, color: "error.dark" }}>
          {error}
        </Typography>
      )}
    </Strip>
  );

  return (
    <>
      <Papers value={{ foot, count: documents?.length ?? 0 }}>{children}</Papers>
      <Suspense>
        {isAttaching && documents && (
          <AttachVaultDocumentsDialog
            entityTable={table}
            entityId={id}
            entityTitle={title}
            alreadyLinkedDocumentIds={documents.map((document) => document.id)}
            onAttached={(count) => {
              void refetch();
              onAttached?.(count);
            }}
            onAttachFailed={onAttachFailed}
            onClose={() => setAttaching(false)}
          />
        )}
        {viewed && documents && (
          <DocumentManagerModal
            documents={documents}
            entityLabel={title}
            initialSelectedDocumentId={viewed}
            removeMode="attachment"
            onDelete={detach}
            onDownload={download}
            onClose={() => setViewed(null)}
          />
        )}
      </Suspense>
    </>
  );
}

/** The documents of the card that it stands in; nothing in a card that has none. */
export function CardDocuments() {
  return useContext(Papers).foot;
}

/** How many documents the card has that this stands in, as far as they have been read. */
export const useDocumentCount = () => useContext(Papers).count;

/** As high before the documents are known, so that nothing below it moves. */
function Strip({ onSeen, children }: { onSeen(): void; children: ReactNode }) {
  const [place, isInView] = useInView<HTMLDivElement>();
  const tell = useEffectEvent(onSeen);
  useEffect(() => {
    if (isInView) tell();
  }, [isInView]);
  return (
    <Box ref={place} onClick={(event) => event.stopPropagation()} sx={strip}>
      {children}
    </Box>
  );
}

/** Answers whether the document was taken off the record, once the new list is here. */
function useDetaching(table: EntityTableName, id: number, refetch: () => Promise<void>) {
  const { showSnackbar } = useSnackbar();
  const failure = "Failed to remove attachment. Please try again.";
  return async (documentId: string): Promise<boolean> => {
    const api = desktopBridge()?.api.document;
    if (!api) {
      logger.error("Document API not available");
      return false;
    }
    try {
      const answer = await api.remove(documentId, table, id);
      if (isWriteBlocked(answer)) return false;
      if (answer.success) {
        await refetch();
        showSnackbar("Attachment removed successfully.", "success");
        return true;
      }
      logger.error("Failed to remove attachment:", answer.error);
      showSnackbar(answer.error || failure, "error");
    } catch (error) {
      logger.error("Error removing attachment:", error);
      showSnackbar(failure, "error");
    }
    return false;
  };
}

const strip = {
  alignSelf: "end",
  minHeight: 41,
  mb: -1,
  pt: 1,
  borderTop: 1,
  borderColor: "divider",
  cursor: "default",
};
