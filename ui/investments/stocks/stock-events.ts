/** Usage events of the stock screens, each with what it tells. */
import { track } from "../../shell/analytics";

type Nothing = Record<string, never>;

/**
 * The page opens the link dialog for all accounts from the header, and with the unlinked ones
 * chosen from the other two places.
 */
export type LinkSource = "page_header" | "account_filter" | "card_footer";

interface StockEvents {
  page_viewed: Nothing;
  demat_account_saved: { source: "portal"; boidCount: number };
  demat_save_failed: { source: "portal" };
  cdsl_portal_canceled: Nothing;
  nsdl_portal_canceled: Nothing;
  demat_account_deleted: Nothing;
  demat_delete_failed: Nothing;
  link_modal_opened: { source: LinkSource };
  dp_linked: Nothing;
  dp_unlinked: Nothing;
  dp_link_failed: Nothing;
}

/**
 * The rest tuple ties the second argument to the event: `trackStocks("dp_linked")` takes none,
 * while "link_modal_opened" does not compile without its source. The name sent gets a prefix, as
 * in "stocks_dp_linked".
 */
export function trackStocks<Name extends keyof StockEvents>(
  event: Name,
  ...[properties]: StockEvents[Name] extends Nothing ? [] : [StockEvents[Name]]
): void {
  track(`stocks_${event}`, properties);
}
