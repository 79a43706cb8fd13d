/** Brings the close prices of all securities in the demat accounts up to date. */
import type { EquityPriceUpdateResult } from "../../../common/records/stocks";
import { HttpAuthError, HttpNetworkError } from "../../app/http-errors";
import { logger } from "../../app/log";
import { sentenceOf } from "../../app/refusal";
import { AppModeService } from "../../notices/app-mode";
import { DematStockHoldingRepository } from "../demat/store/stock-holdings";
import { EquityPriceRepository, type StoredPrices } from "./equity-prices";
import { fetchPrices } from "./price-request";

const TIMEOUT_MS = 15_000;
export const NOT_UPDATED = "Prices could not be updated. Please try again.";

let isRunning = false;

/** One at a time: whoever comes meanwhile is told so at once. */
export async function updateEquityPrices(): Promise<EquityPriceUpdateResult> {
  if (isRunning) {
    logger.info("EquityPriceUpdateService: an update is running already");
    return resultOf(false, "Update already in progress.");
  }
  isRunning = true;
  try {
    return await update();
  } finally {
    isRunning = false;
  }
}

async function update(): Promise<EquityPriceUpdateResult> {
  const isins = new DematStockHoldingRepository().getAllUniqueIsins();
  if (isins.length === 0) return resultOf(true, "No holdings found.");
  let prices: Record<string, unknown>;
  try {
    prices = await fetchPrices(isins, TIMEOUT_MS);
  } catch (error) {
    logger.error(`EquityPriceUpdateService: ${reasonOf(error)}`, error);
    return resultOf(false, "Could not fetch prices. Please try again.");
  }
  // Another computer may have taken over since, or the vault may be closed.
  if (!AppModeService.getInstance().canWrite()) return resultOf(false, NOT_UPDATED);

  const notFound = isins.filter((isin) => !Object.hasOwn(prices, isin)).length;
  if (notFound > 0) logger.warn("EquityPriceUpdateService: no price for some ISINs", { notFound });
  let stored: StoredPrices;
  try {
    stored = new EquityPriceRepository().upsertBatch(Object.values(prices) as object[]);
  } catch (error) {
    logger.error("EquityPriceUpdateService: the prices could not be stored", error);
    return resultOf(false, sentenceOf(error, NOT_UPDATED));
  }
  logger.info("EquityPriceUpdateService: prices stored", { ...stored, notFound });
  return { ...outcomeOf(stored), notFound };
}

function outcomeOf({ inserted, updated, errored }: StoredPrices): EquityPriceUpdateResult {
  const written = inserted + updated;
  const counts = { inserted, updated, errored };
  if (written === 0) return resultOf(false, NOT_UPDATED, counts);
  if (errored === 0) return resultOf(true, "Prices updated successfully.", counts);
  const message = `${written} price(s) updated, ${errored} could not be fetched. Please try again.`;
  return resultOf(true, message, counts);
}

export function resultOf(
  success: boolean,
  message: string,
  counts: Partial<EquityPriceUpdateResult> = {},
): EquityPriceUpdateResult {
  return { success, inserted: 0, updated: 0, errored: 0, notFound: 0, ...counts, message };
}

function reasonOf(error: unknown): string {
  if (error instanceof HttpAuthError) return "the service refused the access token";
  if (error instanceof HttpNetworkError && error.code === "TIMEOUT") return "the request timed out";
  return "the prices could not be fetched";
}
