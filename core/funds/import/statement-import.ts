/** From the statement that the user picked to the folios in the vault, with a word about each step. */
import { isIsin } from "../../../common/records/funds";
import type {
  ParsedStatement,
  StatementImportAnswer,
  StatementProgressEvent,
} from "../../../common/records/statements";
import { auditLog, logger } from "../../app/log";
import { Refusal, sentenceOf } from "../../app/refusal";
import { askingWindow, BLOCKED, type Blocked } from "../../app/requests";
import { memoryOf } from "../../app/work-thread";
import { checkWriteAllowed } from "../../notices/app-mode";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { platform } from "../../platform/platform";
import { DatabaseService, VAULT_CLOSED } from "../../store/database";
import { getSchemeDetailsBatch } from "../prices/scheme-details";
import type { ParseAnswer } from "../statements/cas-parser";
import { writeDebugJsonToTemp } from "../statements/debug-dumps";
import { readPdfFile } from "../statements/pdf-validator";
import { readStatement } from "../statements/statement-reading";
import { FolioContradiction, SOMETHING_FAILED } from "./failure-sentences";
import { type SchemesFound, saveStatement } from "./statement-save";

/** Long enough to read a step's name before the next one takes its place. */
const READING_MS = 100;

/** Never rejects. */
export async function processStatement(
  filePath: string,
  password: string,
): Promise<StatementImportAnswer | Blocked> {
  try {
    const reading = await read(await readFile(filePath), password);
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
    const { folioNumber } = cause instanceof FolioContradiction ? cause : {};
    return { success: false, error, ...(folioNumber && { folioNumber }) };
  }
}

async function readFile(path: string): Promise<ArrayBuffer> {
  try {
    return memoryOf(await readPdfFile(path));
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") throw new Refusal("File not found");
    throw error;
  }
}

/** Each step is named in its turn, however far the reading has come meanwhile. */
async function read(file: ArrayBuffer, password: string): Promise<ParseAnswer> {
  let named = Promise.resolve();
  try {
    return await readStatement(file, password, (step, message, isBrief) => {
      named = named.then(() => sendProgress(step, message, isBrief ? READING_MS : 0));
    });
  } finally {
    await named;
  }
}

async function fetchSchemes(statement: ParsedStatement): Promise<SchemesFound> {
  await sendProgress("SAVING", "Fetching latest NAV for mutual fund schemes...");
  const folios = statement.mutualFunds.flatMap((fundHouse) => fundHouse.folios);
  const isins = new Set(folios.map(({ isin }) => isin.trim()).filter(isIsin));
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
