/** Opens PDF files for showing them. Any file is a stranger: no code in it runs. */
import {
  GlobalWorkerOptions,
  getDocument,
  type PDFDocumentLoadingTask,
  VerbosityLevel,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import workerScript from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";

GlobalWorkerOptions.workerSrc = workerScript;

/** What some documents need of it. The build puts it beside the pages. */
const folder = (name: string) => new URL(`./pdf/${name}/`, document.baseURI).href;

export function openPdf(data: Uint8Array): PDFDocumentLoadingTask {
  return getDocument({
    // The renderer takes over the memory that it is given, so it gets a copy.
    data: data.slice(),
    isEvalSupported: false,
    // The pages' policy forbids it, so the decoders written in plain script do the work.
    useWasm: false,
    wasmUrl: folder("wasm"),
    cMapUrl: folder("cmaps"),
    standardFontDataUrl: folder("standard_fonts"),
    verbosity: VerbosityLevel.ERRORS,
  });
}
