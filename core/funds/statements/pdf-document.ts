/**
 * Opens PDF files for reading. Any file is a stranger until it is read: no code in it runs, and
 * whatever was opened is closed again.
 */
import { createRequire } from "node:module";
import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";

/** Far above any statement, and still comfortable to hold in memory. */
export const LARGEST_PDF_BYTES = 100 * 1024 * 1024;

export const INVALID_PDF = "Invalid PDF file";

export class PdfPasswordError extends Error {
  override readonly name = "PdfPasswordError";
}

/** The sentence for the user. What the reader itself says about damaged files only helps in a log. */
export function describePdfProblem(error: unknown): string {
  return error instanceof PdfPasswordError ? error.message : INVALID_PDF;
}

export interface OpenPdf {
  document: PDFDocumentProxy;
  /** True when it took the password to open the document. */
  isEncrypted: boolean;
}

/** The password is looked at only when the document asks for one. */
export async function withPdf<Result>(
  bytes: Uint8Array,
  password: string,
  read: (pdf: OpenPdf) => Promise<Result>,
): Promise<Result> {
  const { reader, folder } = await loadReader();
  const opening = reader.getDocument({
    // The reader takes over the memory that it is given, so it gets a copy.
    data: new Uint8Array(bytes),
    isEvalSupported: false,
    cMapUrl: `${folder}cmaps/`,
    standardFontDataUrl: `${folder}standard_fonts/`,
    verbosity: reader.VerbosityLevel.ERRORS,
  });
  let passwordProblem: PdfPasswordError | null = null;
  let isEncrypted = false;
  opening.onPassword = (answer: (password: string | Error) => void) => {
    const isFirstQuestion = !isEncrypted;
    isEncrypted = true;
    if (isFirstQuestion && password) return answer(password);
    passwordProblem = new PdfPasswordError(
      password
        ? "Invalid password provided."
        : "PDF is password protected. Please provide the password.",
    );
    answer(passwordProblem);
  };
  try {
    const document = await opening.promise.catch((error) => {
      throw passwordProblem ?? error;
    });
    return await read({ document, isEncrypted });
  } finally {
    await opening.destroy();
  }
}

let loading: ReturnType<typeof load> | null = null;

/** The reader is large and rarely needed, so it is loaded with the first statement. */
function loadReader() {
  loading ??= load();
  return loading;
}

async function load() {
  const reader = await import("pdfjs-dist/legacy/build/pdf.mjs");
  const manifest = createRequire(import.meta.url).resolve("pdfjs-dist/package.json");
  return { reader, folder: manifest.slice(0, -"package.json".length) };
}
