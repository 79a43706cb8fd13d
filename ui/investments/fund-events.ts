/** Usage events of the mutual-fund screens, each with what it tells. */
import { track } from "../shell/analytics";

/**
 * Marks an event that carries no properties; trackFunds checks for it.
 */
type Nothing = Record<string, never>;

/** From where the realized figures can be opened. */
export type RealizedSource =
  | "portfolio_summary"
  | "account_card"
  | "scheme_card"
  | "category_card"
  | "amc_card"
  | "folio_detail";

/**
 * The keys are event names without their common prefix, the values the properties each must bring.
 * An event missing here can't be sent through trackFunds.
 */
interface FundEvents {
  page_viewed: Nothing;
  analytics_opened: Nothing;
  analytics_page_viewed: { section: AnalyticsSection };
  investment_history_tab_selected: { tab: "recent" | "lifetime" };
  investment_history_period_clicked: { period: "month" | "fy" };
  investment_history_load_failed: Nothing;
  investment_history_warning_toggled: { expanded: boolean };
  analytics_overview_scheme_clicked: Nothing;
  analytics_overview_folio_clicked: { source: "scheme_detail" | "attention" };
  analytics_overview_load_failed: Nothing;
  redemptions_history_opened: { source: RealizedSource };
  redemptions_view_toggled: { view: "pnl" | "redemption" };
  redemptions_month_clicked: Nothing;
  redemptions_folio_clicked: { source: "opening_balance_warning" | "transaction_table" };
  redemptions_load_failed: Nothing;
  redemptions_warning_toggled: { expanded: boolean };
  delete_modal_opened: { source: "page_header" };
  delete_modal_tab_selected: { tab: "folio" | "profile" };
  folio_deleted: { source: "folio_tab" };
  folio_delete_failed: Nothing;
  profile_deleted: Nothing;
  profile_delete_failed: Nothing;
  link_modal_opened: { source: "page_header" | "account_filter" | "account_card" };
  folio_linked: Nothing;
  folio_unlinked: Nothing;
  folio_link_failed: Nothing;
}

/**
 * The conditional rest parameter makes the second argument required just where an event has
 * properties: "folio_linked" stands alone, while "redemptions_view_toggled" needs its view.
 */
export function trackFunds<Name extends keyof FundEvents>(
  event: Name,
  ...[properties]: FundEvents[Name] extends Nothing ? [] : [FundEvents[Name]]
): void {
  // "folio_linked" goes out as "mutual_funds_folio_linked", with undefined properties.
  track(`mutual_funds_${event}`, properties);
}

/**
 * Kept as literals, so the section type follows from the list. The names must equal the route
 * paths of the analytics pages, or their views go uncounted.
 */
const ANALYTICS_SECTIONS = [
  "recent-transactions",
  "investment-history",
  "realized-gains",
  "tax-report",
  "overview",
] as const;

type AnalyticsSection = (typeof ANALYTICS_SECTIONS)[number];

/** For every change of the address below the analytics pages; one that names no section is none. */
export function trackFundAnalyticsPage(path: string): void {
  // An address ending in "/analytics/tax-report" gives "tax-report"; the bare analytics address
  // gives undefined and sends nothing.
  const section = ANALYTICS_SECTIONS.find((name) => path.includes(`/${name}`));
  if (section) trackFunds("analytics_page_viewed", { section });
}
