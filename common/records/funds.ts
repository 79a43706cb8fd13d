/** Mutual funds: folios, their transactions, and the figures that the investment screens show. */
import type { AccountSummaryBucket, DayChange } from "./household";
import type { MessageResult } from "./results";

/**
 * A new word here widens TransactionType at once, but the compiler doesn't ask for it in the two
 * sets below. Until it is added to one of them it counts neither as money put in nor as money
 * taken out.
 */
export const TRANSACTION_TYPES = [
  "PURCHASE",
  "REDEMPTION",
  "SWITCH_IN",
  "SWITCH_OUT",
  "TRANSFER_IN",
  "TRANSFER_OUT",
  "DIVIDEND_PAYOUT",
  "DIVIDEND_REINVESTMENT",
  "STAMP_DUTY",
  "STT",
  "ADDITIONAL_ALLOTMENT",
  "OTHER",
] as const;
/**
 * Taken from the values of the tuple, which works only because of its `as const`; without that the
 * type would widen to plain string.
 */
export type TransactionType = (typeof TRANSACTION_TYPES)[number];

/** What counts as money put in, and as money taken out. */
export const INVESTMENT_TRANSACTION_TYPES: ReadonlySet<TransactionType> = new Set([
  "PURCHASE",
  "SWITCH_IN",
  "TRANSFER_IN",
]);
/**
 * No type is in both sets, and six of the twelve are in neither: the two dividend types,
 * STAMP_DUTY, STT, ADDITIONAL_ALLOTMENT and OTHER. So "not an investment" doesn't mean "a
 * redemption"; test each set on its own.
 */
export const REDEMPTION_TRANSACTION_TYPES: ReadonlySet<TransactionType> = new Set([
  "REDEMPTION",
  "SWITCH_OUT",
  "TRANSFER_OUT",
]);

/** Some schemes have none; the registrar's code stands in its place. */
export const isIsin = (code: string): boolean => /^IN[A-Z0-9]{10}$/i.test(code);

export type FundBucket = AccountSummaryBucket<{ folioIds: number[] }>;

// --- figures of a folio, a group of folios or a whole portfolio ----------------------------------

/** Percentages throughout are in percent: 12.5 is 12.5 %. */
export interface RealizedGains {
  /**
   * The numbers are required even when `isNotApplicable` is set, so the compiler won't stop a
   * screen from showing them. Look at that flag first; where it is absent, the figures apply.
   */
  totalGainLoss: number;
  totalGainLossPercentage: number;
  totalInvestedValue: number;
  totalRedemptionValue: number;
  dividendReceived: number;
  /** The cost isn't known because the statements don't reach back far enough. */
  isNotApplicable?: boolean;
  notApplicableReason?: string;
}

export interface UnrealizedGains {
  totalGainLoss: number;
  totalGainLossPercentage: number;
  totalInvestedValue: number;
  currentMarketValue: number;
}

export interface UnitCounts {
  totalInvestedUnits: number;
  totalRedeemedUnits: number;
  totalCurrentUnits: number;
}

/** How far the yearly return can be trusted. */
export interface XirrMeta {
  cashFlowStartDate: string | null;
  cashFlowEndDate: string | null;
  /** Some folio began before its first statement, so that the return covers only a part. */
  hasAnyFolioWithOpeningBalance: boolean;
  /** It says nothing: what such folios began with counts as bought on the day before their latest price. */
  isInvented?: boolean;
}

/**
 * The shared core of portfolio, group and single-folio figures. For `dayChange` and `xirr` null
 * means that there is no figure, which is different from a change or return of 0 and must not be
 * shown as such.
 */
interface Performance {
  realized: RealizedGains;
  unrealized: UnrealizedGains;
  dayChange: DayChange | null;
  /** Yearly return in percent. */
  xirr: number | null;
  /**
   * Both absent and null are allowed, so a check against only one of them lets the other through.
   */
  xirrMeta?: XirrMeta | null;
}

/** A folio as the calculations see it. */
export interface FolioXirrDetails {
  /**
   * Units, cost and the current price are plain numbers here, while FolioRecord and FolioDetails
   * allow null for theirs. Whoever builds this from a stored folio has to settle those nulls
   * first; only the previous price may stay unknown.
   */
  folioId: number;
  folioNumber: string;
  openingUnits: number;
  openingUnitsDate: string;
  isin: string;
  schemeName: string;
  amcName: string;
  totalCostValue: number;
  closingUnits: number;
  currentNav: number;
  currentNavDate: string;
  prevNav: number | null;
}

/** One that is left out of the figures. */
export interface FailedFolio {
  folioId: number;
  error: string;
}

export interface MutualFundPortfolioSummary extends Performance {
  folioCount: number;
  amcCount: number;
  schemeCount: number;
  earliestStatementDate: string | null;
  latestStatementDate: string | null;
  foliosWithOpeningBalances: FolioXirrDetails[];
  /**
   * A summary can arrive with these filled in, so an answer that succeeded may still cover only
   * some of the folios. Both fields are optional, and absence has to be read as no failures.
   */
  failedFolios?: FailedFolio[];
  hasErrors?: boolean;
}

// --- holdings, grouped in four ways --------------------------------------------------------------

/** A folio within a group, with the fields that every way of grouping has. */
export interface GroupFolio {
  /**
   * The folio's own id, the same thing that other shapes call `folioId`.
   */
  id: number;
  folioNumber: string;
  schemeName: string;
  investorName: string;
  /** Absent for a folio that belongs to nobody. */
  profileId?: number;
  pan: string | null;
  email: string | null;
  realized: RealizedGains;
  unrealized: UnrealizedGains;
  units: UnitCounts;
  dayChange: DayChange | null;
}

/**
 * Three of the four groupings use this richer folio. Grouping by account uses the plain
 * GroupFolio, so code shared by all four can't rely on `isin` or `hasOpeningBalance`.
 */
type SchemeFolio = GroupFolio & { isin: string; hasOpeningBalance: boolean };

interface FolioGroup<Folio extends GroupFolio = SchemeFolio> extends Performance {
  folios: Folio[];
  /** Share of all that is shown, in percent. */
  marketValuePercentage: number;
}

export interface FundHouseGroup extends FolioGroup {
  amcId: number;
  amcName: string;
  schemeCount: number;
  folioCount: number;
  /** Each category with its number of folios, as one text. */
  schemeCategoryBreakdown: string;
}

export interface CategoryGroup extends FolioGroup {
  category: string;
  schemeCategory: string;
  schemeCount: number;
  folioCount: number;
}

export interface SchemeGroup extends FolioGroup {
  isin: string;
  schemeName: string;
  schemeCode: string | null;
  schemeType: string | null;
  schemeCategory: string | null;
  fundCategory: string | null;
  assetClass: string | null;
  planType: string | null;
  planOption: string | null;
  planSubOption: string | null;
  nav: number | null;
  navDate: string | null;
  navUpdatedAt: string;
  folioCount: number;
  /**
   * An interface may redeclare an inherited field only with a type that still fits the inherited
   * one. The intersection keeps all fields of RealizedGains and adds two, so code written for the
   * general figures accepts a scheme group too.
   */
  realized: RealizedGains & { avgNav: number; redeemedNav: number };
  /**
   * `currentNav` can be null just as `nav` above can, whereas `avgNav` is a number in both places.
   */
  unrealized: UnrealizedGains & { avgNav: number; currentNav: number | null };
}

export interface AccountGroup extends FolioGroup<GroupFolio> {
  identifier: string;
  accountName: string;
  /**
   * The compiler doesn't tie this to `profileId`: after a check for "ACCOUNT_PROFILE" the id is
   * still possibly undefined and needs its own check.
   */
  type: "ACCOUNT_PROFILE" | "NON_LINKED";
  profileId?: number;
  pan: string | null;
  email: string | null;
}

/** The groups of each way to look at the holdings. */
export interface FundViews {
  /**
   * The keys are the very values that a request sends as `viewType`, so a renamed key changes the
   * request as well.
   */
  AMC: FundHouseGroup;
  Category: CategoryGroup;
  Scheme: SchemeGroup;
  Account: AccountGroup;
}
export type FundViewType = keyof FundViews;
/**
 * The union has no common tag. Without the requested view type at hand, a group can be told by a
 * field of its own: `amcId` for a fund house, `category` for a category, `isin` for a scheme,
 * `identifier` for an account.
 */
export type DetailedViewGroup = FundViews[FundViewType];

export interface SchemeHoldings {
  amcName: string;
  schemeName: string;
  isin: string;
  nav: number;
  navDate: string | null;
  folios: {
    folioId: number;
    folioNumber: string;
    investorName: string | null;
    closingUnits: number;
  }[];
}

// --- one folio with all its transactions ---------------------------------------------------------

export interface FolioRecord {
  id: number;
  folio_number: string;
  isin: string;
  investor_name: string | null;
  pan: string | null;
  pan_status: string | null;
  kyc_status: string | null;
  /**
   * A list and never null, so a folio without nominees is an empty list.
   */
  nominees: string[];
  registrar: string | null;
  advisor: string | null;
  opening_units: number | null;
  opening_units_date: string | null;
  closing_units: number | null;
  closing_units_date: string | null;
  total_cost_value: number | null;
  total_cost_value_date: string | null;
  status: string;
  created_at: string;
  updated_at: string;
}

export interface FolioDetails extends FolioRecord {
  email: string | null;
  /**
   * Null together with the name when the folio belongs to nobody.
   */
  profile_id: number | null;
  profile_name: string | null;
  scheme_name: string;
  scheme_code: string | null;
  scheme_category: string | null;
  scheme_type: string | null;
  plan_type: string | null;
  plan_option: string | null;
  plan_sub_option: string | null;
  asset_class: string | null;
  fund_category: string | null;
  nav: number | null;
  nav_date: string | null;
  amc_name: string;
}

/** A stored transaction with the names that go with it. */
export interface FundTransaction {
  id: number;
  folio_id: number;
  isin: string;
  date: string;
  type: TransactionType;
  /**
   * Amount, units and price may each be missing on a stored row. RecentTransaction has plain
   * numbers for the same three, so a conversion to it must decide what a null becomes.
   */
  amount: number | null;
  units: number | null;
  nav: number | null;
  description: string | null;
  balance: number | null;
  statement_id: number | null;
  created_at: string;
  updated_at: string;
  folio_number: string;
  scheme_name: string;
  amc_name: string;
}

/**
 * A transaction after redemptions were matched with purchases, first in, first out. The three
 * "remaining" fields are -1 on rows that are no purchase.
 */
export interface FifoTransactionRow extends FundTransaction {
  transactionValue: number;
  isInvestment: boolean;
  isUnitRedemption: boolean;
  isCashPayout: boolean;
  shouldProcess: boolean;
  redeemedUnits: number;
  redeemedCostBasis: number;
  redeemedValue: number;
  /**
   * Purchases of 100 and then 50 units followed by a redemption of 120 leave 0 and 30 on the
   * purchase rows, and the redemption's own row has -1. A sum has to skip such rows: adding all
   * three gives 29 instead of 30.
   */
  remainingUnits: number;
  remainingCostBasis: number;
  remainingCurrentValue: number;
  /**
   * A plain number even when the cost is unknown; only `realizedPAndL` can express that, by null.
   */
  realizedGainLoss: number;
  realizedGainLossPercentage: number;
  unrealizedGainLoss: number;
  unrealizedGainLossPercentage: number;
  /** On redemptions only; null when the cost isn't known. */
  realizedPAndL?: number | null;
  realizedPAndLPercentage?: number | null;
}

export interface FolioTransactionsSummary {
  folio: FolioDetails;
  /**
   * Repeats facts that `folio` also carries, under camelCase names. The scheme's name isn't among
   * them and has to be read from `folio.scheme_name`.
   */
  schemeInfo: {
    isin: string;
    amcName: string;
    schemeCode: string | null;
    schemeCategory: string | null;
    schemeType: string | null;
    planType: string | null;
    planOption: string | null;
    planSubOption: string | null;
    assetClass: string | null;
    fundCategory: string | null;
    nav: number | null;
    navDate: string | null;
  };
  performance: Performance & {
    realized: RealizedGains & { avgNav: number; redeemedNav: number };
    unrealized: UnrealizedGains & { avgNav: number; currentNav: number | null };
    units: UnitCounts;
  };
  transactions: FifoTransactionRow[];
  /**
   * The same kind of rows without the results of the matching, so there are no -1 markers to look
   * out for.
   */
  actualTransactions: FundTransaction[];
  profile: { profileId: number | null; profileName: string | null };
}

// --- realized profit and loss by financial year --------------------------------------------------

interface PeriodTotals {
  /** Null when it can't be told. */
  totalRedemptionGainLoss: number | null;
  /**
   * Dividends need no purchase cost, so this stays a number where the gains beside it are null.
   */
  totalDividendReceived: number;
  totalGainLoss: number | null;
  totalRedemptionValue: number;
  /**
   * Required here, unlike the optional flag of the same name in RealizedGains.
   */
  isNotApplicable: boolean;
  notApplicableReason?: string | null;
}

export interface RealizedTransaction {
  id: number;
  folio_id: number;
  date: string;
  type: TransactionType;
  description: string | null;
  amount: number | null;
  units: number | null;
  nav: number | null;
  balance: number | null;
  isInvestment: boolean;
  isRedemption: boolean;
  isCashPayout: boolean;
  realizedPAndL?: number | null;
  realizedPAndLPercentage?: number | null;
  fromFolioWithOpeningBalance: boolean;
  folioNumber: string;
  schemeName: string;
  amcName: string;
}

export interface RealizedMonth extends PeriodTotals {
  /** "2023-04" */
  month: string;
  /** "April 2023" */
  monthName: string;
  transactions: RealizedTransaction[];
}

/**
 * A financial year runs over two calendar years: March 2024 is the last month of "2023-24", and
 * April 2024 opens "2024-25".
 */
export interface RealizedYear {
  /** "2023-24" */
  financialYear: string;
  summary: PeriodTotals;
  /** Twelve, from April to March. */
  monthlyBreakdown: RealizedMonth[];
}

export interface RealizedPAndLResult {
  summary: PeriodTotals & {
    totalInvestedValue: number | null;
    totalGainLossPercentage: number | null;
  };
  /** The newest year first. */
  financialYearBreakdown: RealizedYear[];
  foliosWithOpeningBalances: FolioXirrDetails[];
}

// --- recent transactions -------------------------------------------------------------------------

export interface TransactionQuery {
  folioIds: number[];
  types?: TransactionType[];
  dateFrom?: string;
  dateTo?: string;
  /**
   * Derived from the row type, so a field added to RecentTransaction becomes a permitted sort key
   * by itself, and the sorting code must be able to handle it. `profileName` is permitted too and
   * can be null.
   */
  sortBy?: keyof Omit<RecentTransaction, "id" | "folioId">;
  sortDir?: "asc" | "desc";
  /** From 0. */
  page?: number;
  /**
   * As pages count from 0, page 2 with a size of 25 starts after the first 50 rows.
   */
  pageSize?: number;
}

export interface RecentTransaction {
  id: number;
  date: string;
  type: TransactionType;
  description: string;
  amount: number;
  units: number;
  nav: number;
  folioId: number;
  folioNumber: string;
  schemeName: string;
  profileName: string | null;
}

export interface RecentTransactionsResult {
  rows: RecentTransaction[];
  /**
   * Needed beside `rows` because a paged answer holds only a part of the matches, so the length of
   * `rows` can't tell how many pages there are.
   */
  totalCount: number;
  availableTypes: { type: TransactionType; count: number }[];
}

// --- analytics -----------------------------------------------------------------------------------

interface AttentionFolio {
  folioId: number;
  folioNumber: string;
  schemeName: string;
  profileName: string | null;
}

/**
 * Folios and schemes are counted apart because several folios can hold the same scheme.
 */
interface AttentionList<Item> {
  folioCount: number;
  schemeCount: number;
  items: Item[];
}

export interface AnalyticsOverview {
  attention: {
    regularPlans: AttentionList<AttentionFolio & { planType: string }> | null;
    missingNominees: AttentionList<AttentionFolio> | null;
  };
  allClear: boolean;
  topHoldings: {
    totalMarketValue: number;
    navAsOf: string | null;
    items: {
      isin: string;
      schemeName: string;
      currentMarketValue: number;
      portfolioPercent: number;
      folioCount: number;
    }[];
  };
}

export interface InvestmentHistory {
  hasData: boolean;
  /**
   * Only what identifies the folio and its opening balance; cost, closing units and prices are
   * left out. Renaming one of the picked fields in FolioXirrDetails breaks this type at compile
   * time.
   */
  foliosWithOpeningBalances: Pick<
    FolioXirrDetails,
    | "folioId"
    | "folioNumber"
    | "openingUnits"
    | "openingUnitsDate"
    | "isin"
    | "schemeName"
    | "amcName"
  >[];
  /**
   * Present even when `hasData` is false, while the timeline below can be null, so check the two
   * separately.
   */
  lastTwelveMonths: {
    totalInvested: number;
    totalRedeemed: number;
    avgMonthlyInvestment: number;
    monthsWithInvestment: number;
    monthsInWindow: number;
    periodStart: string;
    periodEnd: string;
    monthlyBreakdown: {
      monthKey: string;
      monthLabel: string;
      monthStart: string;
      monthEnd: string;
      invested: number;
      redeemed: number;
    }[];
  };
  netInvestmentTimeline: {
    navAsOf: string | null;
    fyPoints: {
      fyLabel: string;
      fyStartDate: string;
      fyEndDate: string;
      netInvestment: number;
      invested: number;
      redeemed: number;
    }[];
    today: {
      netInvestment: number;
      currentMarketValue: number;
      unrealizedGain: number;
      unrealizedGainPercent: number;
      isGain: boolean;
    };
    failedFolios: FailedFolio[];
  } | null;
}

// --- deleting folios and linking them to family members ------------------------------------------

export interface FolioDeleteEntry {
  id: number;
  folioNumber: string;
  isin: string;
  schemeName: string;
  amcName: string;
  investorName: string | null;
  folioPan: string | null;
  folioEmail: string | null;
  marketValue: number;
  transactionCount: number;
}

export interface FolioDeleteGroup {
  identifier: string;
  type: "ACCOUNT_PROFILE" | "NON_LINKED";
  name: string;
  /**
   * Null for folios without a member, whereas AccountGroup leaves its `profileId` out. A strict
   * comparison with undefined doesn't work here.
   */
  profileId: number | null;
  folios: FolioDeleteEntry[];
  folioCount: number;
  marketValue: number;
  transactionCount: number;
}

/**
 * Takes over the whole entry made for deletion, so a field added there is demanded here too.
 */
export interface LinkableFolio extends FolioDeleteEntry {
  profileId: number | null;
  profileName: string | null;
}

/** A read of one moment, null when there is nothing to date. */
type DateAnswer = MessageResult<{ date: string | null }>;

/**
 * Reads select either by account, as texts, or by folio, as numeric ids; the two aren't
 * interchangeable. Answers differ as well: some come wrapped in MessageResult, others are the bare
 * data and have no field in which to report a failure.
 */
export interface FundRequests {
  getAccountsSummary(): FundBucket[];
  getPortfolioSummary(accounts: string[]): MessageResult<{ data: MutualFundPortfolioSummary }>;
  getDetailedView(query: {
    selectedAccounts: string[];
    viewType: FundViewType;
  }): MessageResult<{ data: DetailedViewGroup[] }>;
  getFolioTransactionsSummary(folioId: number): FolioTransactionsSummary | null;
  getRealizedPAndL(folioIds: number[]): RealizedPAndLResult;
  getRecentTransactions(query: TransactionQuery): RecentTransactionsResult;
  getInvestmentHistory(query: { folioIds?: number[] }): InvestmentHistory;
  getAnalyticsOverview(query: { folioIds?: number[] }): AnalyticsOverview;
  getSchemeHoldings(query: { isin: string; folioIds: number[] }): SchemeHoldings | null;
  getLatestNavDate(): DateAnswer;
  getLatestUpdateTime(): DateAnswer;
  /**
   * Has a message in both outcomes, so `success` must be checked to know which one it describes.
   */
  updateAllNavs(): { success: boolean; message: string };
  getFolioGroupsForDelete(): MessageResult<{ data: FolioDeleteGroup[] }>;
  deleteFolio(folioId: number): MessageResult;
  deleteByProfile(profileId: number): MessageResult<{ deletedFolioCount: number }>;
  deleteNonLinkedFolios(): MessageResult<{ deletedFolioCount: number }>;
  getFoliosForLink(accounts: string[]): MessageResult<{ data: LinkableFolio[] }>;
  /**
   * Takes no null for the member; ending a link is the separate call below.
   */
  setFolioProfile(folioId: number, profileId: number): MessageResult;
  unlinkFolio(folioId: number): MessageResult;
}
