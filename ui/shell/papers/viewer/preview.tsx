/** What is in a document, as far as it can be shown. Its content is fetched only then. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { Suspense, useEffect, useState } from "react";
import type { DocumentContentResult, VaultDocument } from "../../../../common/records/documents";
import { desktopBridge } from "../../bridge/desktop-shell";
import { logger } from "../../bridge/logger";
import { type IconName, MinimalistIcon } from "../../icons";
import { useLatestAnswer } from "../../latest-answer";
import { screen } from "../../page/routing";
import { documentProblem, formatFileSize } from "../file-texts";
import { TEXT_PREVIEW_MAX_BYTES } from "../preview-measures";
import { TextPreviewView, TextTooLarge } from "./text-preview";

const PdfPreviewViewer = screen(async () => (await import("./pdf-preview")).PdfPreviewViewer);

type PreviewKind = "picture" | "pdf" | "text";

const TEXT_TYPES = ["application/json", "application/xml", "application/x-yaml"];

function previewKind(mimeType: string): PreviewKind | null {
  if (mimeType.startsWith("image/")) return "picture";
  if (mimeType === "application/pdf") return "pdf";
  return mimeType.startsWith("text/") || TEXT_TYPES.includes(mimeType) ? "text" : null;
}

export function DocumentPreview({ document }: { document: VaultDocument }) {
  const kind = previewKind(document.mimeType);
  return (
    <Box
      // There is nothing else in it by which the keyboard could scroll.
      tabIndex={0}
      role="group"
      aria-label={document.originalFilename}
      sx={pane}
    >
      {!kind && <NoPreview document={document} />}
      {kind === "text" && document.fileSize > TEXT_PREVIEW_MAX_BYTES ? (
        <TextTooLarge bytes={document.fileSize} />
      ) : (
        kind && <Content kind={kind} document={document} />
      )}
    </Box>
  );
}

function Content({ kind, document }: { kind: PreviewKind; document: VaultDocument }) {
  const [data, setData] = useState<Uint8Array | null>(null);
  const [problem, setProblem] = useState("");
  const latest = useLatestAnswer();
  useEffect(() => {
    latest.ask(
      fetchContent(document.id),
      (answer) => {
        if (answer.success && answer.data) setData(answer.data);
        else
          setProblem(
            (!answer.success && documentProblem(answer.error)) || "Failed to load preview",
          );
      },
      (error) => {
        logger.error("DocumentManagerModal: preview failed", error);
        setProblem("Failed to load preview");
      },
    );
  }, [latest, document.id]);

  if (problem) return <Notice icon="alert-circle" headline={problem} isError />;
  if (!data) return loading;
  if (kind === "text") return <TextPreviewView data={data} />;
  if (kind === "picture") return <Picture data={data} document={document} />;
  return (
    <Suspense fallback={loading}>
      <PdfPreviewViewer pdfData={data} />
    </Suspense>
  );
}

const loading = <CircularProgress aria-label="Loading" size={32} sx={{ m: "auto" }} />;

async function fetchContent(documentId: string): Promise<DocumentContentResult> {
  const api = desktopBridge()?.api.document;
  return api ? api.getContent(documentId) : { success: false, error: "Preview not available" };
}

function Picture({ data, document }: { data: Uint8Array; document: VaultDocument }) {
  const { mimeType, originalFilename } = document;
  const [address, setAddress] = useState("");
  const [isUnknown, setUnknown] = useState(false);
  useEffect(() => {
    const made = URL.createObjectURL(new Blob([data as BlobPart], { type: mimeType }));
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [data, mimeType]);
  // Not every browser knows every kind of picture.
  if (isUnknown) return <NoPreview document={document} />;
  return (
    address && (
      <img
        src={address}
        alt={originalFilename}
        onError={() => setUnknown(true)}
        // Edge offers a search of its own on a picture under the pointer.
        style={{ maxWidth: "100%", margin: "auto", pointerEvents: "none" }}
      />
    )
  );
}

function NoPreview({ document }: { document: VaultDocument }) {
  const { originalFilename, fileSize, mimeType } = document;
  return (
    <Notice icon="file" headline={originalFilename}>
      Preview not available for this file type.
      <br />
      {formatFileSize(fileSize)} · {mimeType}
    </Notice>
  );
}

interface NoticeProps {
  icon: IconName;
  headline: string;
  isError?: boolean;
  children?: React.ReactNode;
}

/** Takes the place of what can't be shown. */
export function Notice({ icon, headline, isError, children }: NoticeProps) {
  const color = isError ? "error.dark" : undefined;
  return (
    <Box sx={{ display: "grid", justifyItems: "center", gap: 1, m: "auto", p: 3, color }}>
      <MinimalistIcon name={icon} size="xl" strokeWidth={1.5} />
      <Typography sx={{ textAlign: "center", overflowWrap: "anywhere", color }}>
        {headline}
      </Typography>
      {children && (
        <Typography variant="body2" sx={{ textAlign: "center" }}>
          {children}
        </Typography>
      )}
    </Box>
  );
}

const pane = ({ custom }: Theme) => ({
  flex: 1,
  minHeight: 0,
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  overflow: "auto",
  p: 2,
  "&:focus-visible": {
    outline: `2px solid ${custom.config.colors.border.focus}`,
    outlineOffset: -2,
  },
});
