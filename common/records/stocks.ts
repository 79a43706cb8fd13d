/** Demat accounts and the securities in them. */
import type { AccountSummaryBucket, DayChange } from "./household";
import type { MessageFailure, MessageResult, Success } from "./results";

/** Answer of a refresh of the stock prices. */
export interface EquityPriceUpdateResult {
  /**
   * A plain boolean, not a tagged result: the counts and the message are there on failure too, and
   * checking this field narrows nothing.
   */
  success: boolean;
  inserted: number;
  updated: number;
  errored: number;
  notFound: number;
  message: string;
}

export type DematBucket = AccountSummaryBucket<{
  dpIds: number[];
  dematAccountCount: number;
  uniqueHoldingsCount: number;
}>;

/** A demat account as the dialog offers it for linking to a family member. */
export interface DpLinkDetail {
  id: number;
  boid: string;
  dpName: string | null;
  holderDisplayName: string | null;
  holdingsCount: number;
  profileId: number | null;
  profileName: string | null;
}

export interface StockPortfolioSummary {
  totalValue: number | null;
  totalHoldingsCount: number;
  latestCloseDate: string | null;
  lastSyncedAt: string | null;
  latestPriceUpdatedAt: string | null;
  dayChange: DayChange | null;
}

/** One security over all the chosen demat accounts. */
export interface StockHoldingView {
  isin: string;
  identifier: string;
  ticker: string | null;
  instrumentName: string | null;
  isinDescription: string | null;
  totalBalance: number;
  totalPledged: number;
  totalFree: number;
  closePrice: number | null;
  closeDate: string | null;
  totalValue: number | null;
  dayChange: DayChange | null;
  securityClassification: string | null;
  assetClass: string | null;
  dpBreakdown: {
    dpDetailId: number;
    dpName: string | null;
    boid: string;
    holderDisplayName: string | null;
    balance: number;
  }[];
}

/**
 * The same security within one account. Its quantities can be null, while the totals of
 * StockHoldingView are plain numbers, so adding such rows up needs a choice for null.
 */
export interface DematHolding {
  isin: string;
  ticker: string | null;
  instrumentName: string | null;
  isinDescription: string | null;
  currentBalance: number | null;
  pledged: number | null;
  free: number | null;
  closePrice: number | null;
  closeDate: string | null;
  value: number | null;
  securityClassification: string | null;
  assetClass: string | null;
}

export interface DematAccountView {
  id: number;
  identifier: string;
  dpName: string | null;
  boid: string;
  registeredFor: string | null;
  category: string | null;
  lastSyncedAt: string | null;
  holderDisplayName: string | null;
  credentialId: number | null;
  holderEmail: string | null;
  totalValue: number | null;
  dayChange: DayChange | null;
  holdingsCount: number;
  holdings: DematHolding[];
  profileId: number | null;
  profileName: string | null;
}

/** The rows of each way to look at the holdings. */
export interface StockViews {
  /**
   * These keys are also the values of `viewType` in getStockDetailedView: a further key here
   * widens what callers may ask for, and its rows must then join the union of that answer.
   */
  Stock: StockHoldingView;
  DPAccount: DematAccountView;
}

/**
 * Unlike MessageResult this carries no sentence, and the type allows a null `date` even with
 * `success` true, so callers check both.
 */
type StockDateAnswer = { success: boolean; date: string | null };

export interface DematRequests {
  getAccountsSummary(): DematBucket[];
  getDpsForLink(accounts: string[]): MessageResult<{ data: DpLinkDetail[] }>;
  /**
   * Takes no null: removing the link is a call of its own, unlinkDp.
   */
  setDpProfile(dpId: number, profileId: number): MessageResult;
  unlinkDp(dpId: number): MessageResult;
  getStockPortfolioSummary(dpIds: number[]): MessageResult<{ data: StockPortfolioSummary }>;
  /**
   * The type doesn't tie the rows to `viewType`: both kinds come back as one union, and the caller
   * has to remember which it asked for. A failure still carries an empty `data`, so a list can be
   * drawn from either case.
   */
  getStockDetailedView(query: {
    dpIds: number[];
    viewType: keyof StockViews;
  }):
    | Success<{ data: StockHoldingView[] | DematAccountView[] }>
    | (MessageFailure & { data: never[] });
  getStockLatestCloseDate(): StockDateAnswer;
  getStockLatestSyncTime(): StockDateAnswer;
  updateEquityPrices(): EquityPriceUpdateResult;
  deleteDpAccount(dpId: number): MessageResult;
}
