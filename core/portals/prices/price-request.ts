/** Asks the data service for the latest close prices of shares. */
import { VantrelApiClient } from "../../data-service/api-client";

/** Others wait for it too, so even an answer that never stops coming has an end. */
const LONGEST_MS = 30_000;

/** By ISIN. What the service has no price for is missing; nothing about the rest is certain. */
export async function fetchPrices(
  isins: readonly string[],
  timeoutMs: number,
): Promise<Record<string, unknown>> {
  const answer = await VantrelApiClient.getInstance().post<{ prices?: Record<string, unknown> }>(
    "/api/v1/equity/prices/batch",
    { isins },
    { timeoutMs, longestMs: LONGEST_MS },
  );
  return answer?.prices ?? {};
}
