/** Reads one statement, in the thread that `statement-reading.ts` starts for it. */
import type { StatementProgressEvent } from "../../../common/records/statements";
import { offerWork, tellCore } from "../../app/thread-program";
import { CasStatementParser, type ParseAnswer } from "./cas-parser";
import { switchDebugDumps } from "./debug-dumps";
import { INVALID_PDF } from "./pdf-document";
import { PdfTextExtractor } from "./pdf-text";
import { PdfValidator } from "./pdf-validator";
import { withShortTexts } from "./short-texts";
import { PdfTypeExtractor } from "./statement-type";

export type ReadingStep = [
  step: StatementProgressEvent["step"],
  message: string,
  /** Over so soon that nobody could read its name. */
  isBrief?: boolean,
];

const tellStep = (...step: ReadingStep) => tellCore(step);
const refused = (error = INVALID_PDF) => ({ success: false as const, error });

const work = {
  async readStatement(
    file: ArrayBuffer,
    password: string,
    hasDebugDumps: boolean,
  ): Promise<ParseAnswer> {
    switchDebugDumps(hasDebugDumps);
    const bytes = new Uint8Array(file);
    tellStep("VALIDATING", "Validating PDF file...");
    const pdf = await new PdfValidator().validate(bytes, password);
    if (!pdf.isValid) return refused(pdf.error);

    tellStep("EXTRACTING", "Extracting text from PDF...");
    const text = await new PdfTextExtractor().extractText(bytes, password);
    if (!text.success) return refused(text.error);

    tellStep("PARSING", "Checking statement type...", true);
    const kind = await new PdfTypeExtractor().identifyStatementType(text.lines);
    if (!kind.success) return refused(kind.error);
    tellStep("PARSING", `Detected statement ${kind.type}`);
    if (kind.type !== "CAMSKFINTECH" || kind.category !== "CONSOLIDATED")
      return refused(
        "Statement type not supported. Please try again with CAMS+KFintech Consolidated statement",
      );

    tellStep("PARSING", "Parsing account statement...", true);
    const parsed = new CasStatementParser(text.lines).processStatement(kind.type, kind.category);
    if (!parsed.success) return parsed;
    tellStep("PARSING", "Parsing successful");
    return { success: true, data: withShortTexts(parsed.data) };
  },
};

export type StatementWork = typeof work;

offerWork(work);
