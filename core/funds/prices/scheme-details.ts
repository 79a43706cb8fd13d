/** Asks the data service what kind of scheme an ISIN is, and for its latest and previous NAV. */
import { HttpAuthError, HttpNetworkError } from "../../app/http-errors";
import { logger } from "../../app/log";
import { VantrelApiClient } from "../../data-service/api-client";
import { readDate, readPrice, readText } from "../../data-service/received-values";
import { CLASSIFICATION, type Classification, type SchemePrices } from "../store/schemes";

export type SchemeDetails = Classification & SchemePrices;

export type SchemeDetailsResult =
  { success: true; details: string; Data: SchemeDetails } | { success: false; details: string };

/** A scheme as it arrives: nothing about it is certain. */
type SchemeAnswer = Record<string, unknown>;

const SINGLE_LIMIT_MS = 3000;
const BATCH = { size: 500, timeoutMs: 15_000, longestMs: 30_000 };

export async function getSchemeDetails(isin: string): Promise<SchemeDetailsResult> {
  try {
    const path = `/api/v1/schemes/${encodeURIComponent(isin)}`;
    const options = { timeoutMs: SINGLE_LIMIT_MS };
    const scheme = await VantrelApiClient.getInstance().get<SchemeAnswer>(path, options);
    return scheme ? readScheme(scheme) : { success: false, details: "Scheme details not found." };
  } catch (error) {
    return failureOf(error);
  }
}

/** One result for each different ISIN, without the blanks around it. Never fails as a whole. */
export async function getSchemeDetailsBatch(
  isins: readonly string[],
): Promise<Map<string, SchemeDetailsResult>> {
  const wanted = [...new Set(isins.map((isin) => isin.trim()))].filter(Boolean);
  const results = new Map<string, SchemeDetailsResult>();
  for (let start = 0; start < wanted.length; start += BATCH.size) {
    const batch = wanted.slice(start, start + BATCH.size);
    const resultOf = await fetchBatch(batch);
    for (const isin of batch) results.set(isin, resultOf(isin));
  }
  return results;
}

async function fetchBatch(isins: string[]): Promise<(isin: string) => SchemeDetailsResult> {
  try {
    const answer = await VantrelApiClient.getInstance().post<{
      schemes?: Record<string, SchemeAnswer>;
    }>("/api/v1/schemes/batch", { isins }, BATCH);
    return (isin) => readScheme(answer?.schemes?.[isin]);
  } catch (error) {
    const failure = failureOf(error);
    return () => failure;
  }
}

/** Without a price and its day a scheme is as good as unknown: a gap must not replace a known NAV. */
function readScheme(scheme: SchemeAnswer | null | undefined): SchemeDetailsResult {
  const nav = readPrice(scheme?.nav);
  const nav_date = readDate(scheme?.nav_date);
  if (!scheme || nav === null || nav_date === null) return UNKNOWN;
  const classification = CLASSIFICATION.map((name) => [name, readText(scheme[name])]);
  return {
    success: true,
    details: "Scheme details fetched successfully",
    Data: {
      ...(Object.fromEntries(classification) as Classification),
      nav,
      nav_date,
      prev_nav: readPrice(scheme.prev_nav),
      prev_nav_date: readDate(scheme.prev_nav_date),
    },
  };
}

const UNKNOWN: SchemeDetailsResult = {
  success: false,
  details: "Error in fetching scheme details",
};

function failureOf(error: unknown): SchemeDetailsResult {
  logger.error("Error fetching scheme details:", error);
  if (error instanceof HttpNetworkError && error.code === "TIMEOUT")
    return { success: false, details: "Request timed out. Please try again." };
  if (error instanceof HttpAuthError)
    return { success: false, details: "Failed to fetch scheme details." };
  return UNKNOWN;
}
