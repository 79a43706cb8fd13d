/** From the statement that the user picked to the folios in the vault, with a word about each step. */
import type {
  ParsedStatement,
  StatementImportAnswer,
  StatementProgressEvent,
} from "../../../common/records/statements";
import { auditLog, logger } from "../../app/log";
import { Refusal, sentenceOf } from "../../app/refusal";
import { askingWindow, BLOCKED, type Blocked } from "../../app/requests";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { platform } from "../../platform/platform";
import { DatabaseService, VAULT_CLOSED } from "../../store/database";
import { checkWriteAllowed } from "../../sync/app-mode";
import { getSchemeDetailsBatch } from "../prices/scheme-details";
import { CasStatementParser, type ParseAnswer } from "../statements/cas-parser";
import { writeDebugJsonToTemp } from "../statements/debug-dumps";
import { PdfTextExtractor } from "../statements/pdf-text";
import { PdfValidator, readPdfFile } from "../statements/pdf-validator";
import { PdfTypeExtractor } from "../statements/statement-type";
import { SOMETHING_FAILED } from "./failure-sentences";
import { type SchemesFound, saveStatement } from "./statement-save";

/** Long enough to read a step's name before the next one takes its place. */
const READING_MS = 100;

/** Never rejects. */
export async function processStatement(
  filePath: string,
  password: string,
): Promise<StatementImportAnswer | Blocked> {
  try {
    const reading = await readStatement(await readFile(filePath), password);
    if (!reading.success) return reading;
    writeDebugJsonToTemp(reading.data, "parsed-folios-", "Parsed folios written to:");

    await sendProgress("SAVING", "Saving statement data...", READING_MS);
    const schemes = await fetchSchemes(reading.data);
    if (!DatabaseService.getInstance().isOpen()) throw new Refusal(VAULT_CLOSED);
    // Another computer may have taken over since; its data would be lost.
    if (!checkWriteAllowed(askingWindow())) return BLOCKED;
    const { statementId, processingResult } = saveStatement(reading.data, schemes);

    const announcement = "Processing result written to:";
    writeDebugJsonToTemp(processingResult, "processing-result-", announcement);
    await sendProgress("SAVING", "Done", READING_MS);
    auditLog("MUTUAL_FUND_STATEMENT_IMPORT", { success: true, statementId });
    const message = "Statement processed successfully";
    return { success: true, message, data: reading.data, processingResult };
  } catch (cause) {
    logger.error("Error processing statement:", cause);
    const error = sentenceOf(cause, SOMETHING_FAILED);
    auditLog("MUTUAL_FUND_STATEMENT_IMPORT", { success: false, error });
    return { success: false, error };
  }
}

async function readFile(path: string): Promise<Uint8Array> {
  try {
    return await readPdfFile(path);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") throw new Refusal("File not found");
    throw error;
  }
}

async function readStatement(bytes: Uint8Array, password: string): Promise<ParseAnswer> {
  await sendProgress("VALIDATING", "Validating PDF file...");
  const pdf = await new PdfValidator().validate(bytes, password);
  if (!pdf.isValid) return failure(pdf.error);

  await sendProgress("EXTRACTING", "Extracting text from PDF...");
  const text = await new PdfTextExtractor().extractText(bytes, password);
  if (!text.success) return failure(text.error);

  await sendProgress("PARSING", "Checking statement type...", READING_MS);
  const kind = await new PdfTypeExtractor().identifyStatementType(text.lines);
  if (!kind.success) return failure(kind.error);
  await sendProgress("PARSING", `Detected statement ${kind.type}`);
  if (kind.type !== "CAMSKFINTECH" || kind.category !== "CONSOLIDATED")
    return failure(
      "Statement type not supported. Please try again with CAMS+KFintech Consolidated statement",
    );

  await sendProgress("PARSING", "Parsing account statement...", READING_MS);
  const parsed = new CasStatementParser(text.lines).processStatement(kind.type, kind.category);
  if (parsed.success) await sendProgress("PARSING", "Parsing successful");
  return parsed;
}

function failure(error = SOMETHING_FAILED) {
  return { success: false as const, error };
}

async function fetchSchemes(statement: ParsedStatement): Promise<SchemesFound> {
  await sendProgress("SAVING", "Fetching latest NAV for mutual fund schemes...");
  const folios = statement.mutualFunds.flatMap((fundHouse) => fundHouse.folios);
  const isins = new Set(folios.map(({ isin }) => isin.trim()));
  const schemes = await getSchemeDetailsBatch([...isins]);
  if (isins.size > 0)
    await sendProgress("SAVING", `Fetched scheme details for ${isins.size} scheme(s)`);
  await sendProgress("SAVING", "Scheme details fetch complete");
  return schemes;
}

async function sendProgress(
  step: StatementProgressEvent["step"],
  message: string,
  pauseMs = 0,
): Promise<void> {
  const event: StatementProgressEvent = { step, message };
  logger.debug("Sending mutual fund statement progress update:", event);
  EventBroadcaster.getInstance().broadcast("mutual-fund-statement-progress", event);
  if (pauseMs > 0) await platform().clock.sleep(pauseMs);
}
