/** Tells whether a file is a PDF that opens with the password that the user gave. */
import { readFile, stat } from "node:fs/promises";
import { logger } from "../../app/log";
import { Refusal } from "../../app/refusal";
import {
  describePdfProblem,
  INVALID_PDF,
  LARGEST_PDF_BYTES,
  PdfPasswordError,
  withPdf,
} from "./pdf-document";

export interface PdfValidationResult {
  isValid: boolean;
  isEncrypted: boolean;
  error?: string;
}

/** Reads the file that the user picked; one that can't be a statement is refused before it is read. */
export async function readPdfFile(path: string): Promise<Buffer> {
  const file = await stat(path);
  if (!file.isFile() || file.size > LARGEST_PDF_BYTES) throw new Refusal(INVALID_PDF);
  return readFile(path);
}

export class PdfValidator {
  async validate(bytes: Uint8Array, password: string): Promise<PdfValidationResult> {
    if (bytes.byteLength > LARGEST_PDF_BYTES)
      return { isValid: false, isEncrypted: false, error: INVALID_PDF };
    try {
      return await withPdf(bytes, password, async ({ isEncrypted }) => ({
        isValid: true,
        isEncrypted,
      }));
    } catch (error) {
      const isEncrypted = error instanceof PdfPasswordError;
      if (isEncrypted && password) logger.error("Error validating PDF:", error);
      return { isValid: false, isEncrypted, error: describePdfProblem(error) };
    }
  }
}
