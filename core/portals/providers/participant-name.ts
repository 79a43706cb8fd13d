/**
 * The bank or broker that keeps a demat account. NSDL's own pages name it by a number only; the data
 * service knows its name.
 */
import { AnalyticsService } from "../../app/analytics";
import { logger } from "../../app/log";
import { VantrelApiClient } from "../../data-service/api-client";

/** Empty when nobody knows it. */
export async function resolveDpName(dpId: string): Promise<string> {
  let reason = "empty";
  try {
    const client = VantrelApiClient.getInstance();
    const path = `/api/v1/demat/nsdl/dp-details/${encodeURIComponent(dpId)}`;
    const answer = await client.get<{ dp_name?: string }>(path, { longestMs: 10_000 });
    const name = answer?.dp_name?.trim();
    if (name) return name;
  } catch (error) {
    reason = classifyDpNameResolveError(error as Error);
  }
  logger.warn("NSDL capture: the participant's name is not known", { reason });
  AnalyticsService.getInstance().track("stocks_nsdl_dp_name_resolve_failed", {
    reason,
    dp_id: dpId,
  });
  return "";
}

export function classifyDpNameResolveError({
  name,
  message,
  status,
}: Pick<Error, "name" | "message"> & { status?: number }): string {
  if (status === 404) return "not_found";
  if (status === 401 || status === 403) return "auth";
  if (name === "HttpNetworkError" || /network|timeout|ECONN|ENOTFOUND/i.test(message))
    return "network";
  if (/not found/i.test(message)) return "not_found";
  return /not authenticated/i.test(message) ? "auth" : "unknown";
}
