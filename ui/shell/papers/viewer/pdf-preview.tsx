/**
 * The pages of a PDF, one below the other. Only those in view are drawn: a statement has hundreds, and
 * each takes some megabytes.
 */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { useEffect, useRef, useState } from "react";
import { logger } from "../../bridge/logger";
import { useInView } from "../../in-view";
import { messageOf } from "../../message-of";
import { unlessQuick } from "../../page/loading";
import { MOST_PAGE_PIXELS, PAGE_GAP, PDF_SCALE } from "../preview-measures";
import { openPdf } from "./pdf-renderer";

interface PdfPreviewViewerProps {
  pdfData: Uint8Array;
  minHeight?: number;
}

interface OpenPdf {
  pdf: PDFDocumentProxy;
  /** Of the first page; most others are like it. */
  size: PageSize;
}

interface PageSize {
  width: number;
  height: number;
}

export function PdfPreviewViewer({ pdfData, minHeight = 400 }: PdfPreviewViewerProps) {
  const [opened, setOpened] = useState<OpenPdf | null>(null);
  const [problem, setProblem] = useState<string | null>(null);

  useEffect(() => {
    const opening = openPdf(pdfData);
    let isWanted = true;
    const open = async () => {
      const pdf = await opening.promise;
      const size = viewportOf(await pdf.getPage(1));
      if (isWanted) setOpened({ pdf, size });
    };
    open().catch((error) => {
      if (isWanted) setProblem(messageOf(error) || "Failed to load PDF");
    });
    return () => {
      isWanted = false;
      setOpened(null);
      setProblem(null);
      void opening.destroy();
    };
  }, [pdfData]);

  if (!opened) {
    const isProtected = /password/i.test(problem ?? "");
    return (
      // Never below the edge of a small window.
      <Box sx={{ display: "grid", placeItems: "center", minHeight: `min(${minHeight}px, 100%)` }}>
        {problem ? (
          <Typography variant="body2" sx={isProtected ? undefined : { color: "error.dark" }}>
            {isProtected ? "This PDF is password protected." : problem}
          </Typography>
        ) : (
          <Typography variant="body2" sx={unlessQuick}>
            Loading PDF…
          </Typography>
        )}
      </Box>
    );
  }
  const { pdf, size } = opened;
  return (
    <Box sx={[pages, { minHeight }]}>
      {Array.from({ length: pdf.numPages }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pages have no other name
        <PdfPage key={at} pdf={pdf} number={at + 1} expectedSize={size} />
      ))}
    </Box>
  );
}

interface PdfPageProps {
  pdf: PDFDocumentProxy;
  number: number;
}

/** The sheet of a page, as large as the page will be, with its drawing while it is in view. */
function PdfPage({ expectedSize, ...page }: PdfPageProps & { expectedSize: PageSize }) {
  const [size, setSize] = useState(expectedSize);
  const [sheet, isInView] = useInView<HTMLDivElement>();
  return (
    <Box
      ref={sheet}
      sx={{
        ...sheetLook,
        width: size.width,
        aspectRatio: `${size.width} / ${size.height}`,
      }}
    >
      {isInView && <PdfPageCanvas {...page} onSize={setSize} />}
    </Box>
  );
}

function PdfPageCanvas({ pdf, number, onSize }: PdfPageProps & { onSize(size: PageSize): void }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const place = canvas.current!;
    let end = () => {};
    let isThere = true;
    const draw = async () => {
      const page = await pdf.getPage(number);
      if (!isThere) return;
      const viewport = viewportOf(page);
      place.width = viewport.width;
      place.height = viewport.height;
      onSize(viewport);
      const drawing = page.render({ canvas: place, viewport });
      end = () => drawing.cancel();
      await drawing.promise.finally(() => page.cleanup());
      place.ariaBusy = "false";
    };
    draw().catch((error) => {
      if (isThere) logger.error(`PdfPageCanvas: page ${number} could not be drawn`, error);
    });
    return () => {
      isThere = false;
      end();
      // Browsers keep the memory of a canvas for a while after it has gone.
      place.width = 0;
    };
  }, [pdf, number, onSize]);
  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={`Page ${number}`}
      aria-busy
      style={{ display: "block", width: "100%" }}
    />
  );
}

function viewportOf(page: PDFPageProxy) {
  const { width, height } = page.getViewport({ scale: 1 });
  const largest = Math.sqrt(MOST_PAGE_PIXELS / (width * height));
  return page.getViewport({ scale: Math.min(PDF_SCALE, largest) });
}

const pages = {
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  alignContent: "start",
  justifyItems: "center",
  gap: `${PAGE_GAP}px`,
};

const sheetLook = {
  maxWidth: "100%",
  backgroundColor: "white",
  boxShadow: "0 1px 4px rgba(0, 0, 0, 0.25)",
};
