/**
 * Reads the demat accounts with their securities. A holding counts with the service's latest close
 * price, or with the one that the portal showed when the service has none, or only an old one: it may
 * have given the security up, and the number of shares may have changed with the price since.
 */
import type {
  DematAccountView,
  DematHolding,
  DpLinkDetail,
  StockPortfolioSummary,
} from "../../../common/records/stocks";
import type { HeldRecord } from "../../records/family/account-buckets";
import { BaseRepository } from "../../store/base-repository";

/**
 * Unknown where one of the two dates is missing, or the portal shows 0 for want of a price; the service's
 * price counts then.
 */
const IS_GIVEN_UP = `(h.isin_close_price > 0
  AND h.isin_close_date > date(p.price_date, '+7 days'))`;
const CLOSE_PRICE = `IIF(${IS_GIVEN_UP}, h.isin_close_price, COALESCE(p.close_price, h.isin_close_price))`;
const CLOSE_DATE = `IIF(${IS_GIVEN_UP}, h.isin_close_date, COALESCE(p.price_date, h.isin_close_date))`;
const VALUE = `${CLOSE_PRICE} * h.current_balance`;

/** A week before the newest price in the vault, whoever's accounts are asked for. */
const WEEK_AGO = `(SELECT date(MAX(newest), '-7 days') FROM (
  SELECT MAX(price_date) AS newest FROM equity_prices UNION ALL
  SELECT MAX(isin_close_date) FROM demat_stock_holdings WHERE isin_close_price IS NOT NULL))`;

/** None for what takes no part in the day's change. What an old price gained was another day's. */
const PREVIOUS_CLOSE = `IIF(${IS_GIVEN_UP} OR p.price_date < ${WEEK_AGO}, NULL, p.prev_close_price)`;

const WORTH = `
  SUM(${VALUE}) AS totalValue,
  SUM((p.close_price - ${PREVIOUS_CLOSE}) * h.current_balance) AS changed,
  SUM(${PREVIOUS_CLOSE} * h.current_balance) AS previous,
  TOTAL(${PREVIOUS_CLOSE} IS NULL AND ${CLOSE_PRICE} IS NOT NULL AND h.current_balance > 0) AS leftOut`;

const AMONG_IDS = "IN (SELECT value FROM json_each(?))";

export interface WorthRow {
  totalValue: number | null;
  changed: number | null;
  previous: number | null;
  /** How many holdings with a value the change leaves out. */
  leftOut: number;
}

type SummaryRow = Omit<StockPortfolioSummary, "dayChange"> & WorthRow;
export type AccountRow = Omit<DematAccountView, "identifier" | "dayChange" | "holdings"> & WorthRow;

/** What an old vault without these tables answers. */
const NOTHING: SummaryRow = {
  totalValue: null,
  changed: null,
  previous: null,
  leftOut: 0,
  totalHoldingsCount: 0,
  latestCloseDate: null,
  lastSyncedAt: null,
  latestPriceUpdatedAt: null,
};

/** A security in one demat account. */
export interface HoldingRow {
  isin: string;
  ticker: string | null;
  instrumentName: string | null;
  isinDescription: string | null;
  balance: number | null;
  pledged: number | null;
  free: number | null;
  closePrice: number | null;
  closeDate: string | null;
  /** Missing when the holding takes no part in the day's change. */
  previousClose: number | null;
  securityClassification: string | null;
  assetClass: string | null;
  dpDetailId: number;
  dpName: string | null;
  boid: string;
  holderDisplayName: string | null;
}

export class DematPortfolioRepository extends BaseRepository {
  listOwners(): HeldRecord[] {
    return this.all(
      `SELECT id, profile_id AS profileId FROM demat_dp_details
       LEFT JOIN demat_dp_profiles ON demat_dp_detail_id = id ORDER BY id`,
    );
  }

  countUniqueHoldingsForDpIds(dpIds: readonly number[]): number {
    const row = this.get<{ count: number }>(
      `SELECT COUNT(DISTINCT isin) AS count FROM demat_stock_holdings
       WHERE demat_dp_detail_id ${AMONG_IDS}`,
      [JSON.stringify(dpIds)],
    );
    return row?.count ?? 0;
  }

  listForLink(dpIds: readonly number[]): DpLinkDetail[] {
    return this.all(
      `SELECT a.id, a.boid, a.dp_name AS dpName, o.user_display_name AS holderDisplayName,
         (SELECT COUNT(*) FROM demat_stock_holdings WHERE demat_dp_detail_id = a.id) AS holdingsCount,
         m.id AS profileId, m.name AS profileName
       FROM demat_dp_details a
         LEFT JOIN demat_account_holders o ON o.id = a.demat_account_holder_id
         LEFT JOIN demat_dp_profiles l ON l.demat_dp_detail_id = a.id
         LEFT JOIN profiles m ON m.id = l.profile_id
       WHERE a.id ${AMONG_IDS} ORDER BY a.dp_name COLLATE NOCASE, a.boid`,
      [JSON.stringify(dpIds)],
    );
  }

  summarize(dpIds: readonly number[]): SummaryRow {
    const [summary] = this.all<SummaryRow>(
      `SELECT ${WORTH},
         COUNT(DISTINCT h.isin) AS totalHoldingsCount,
         MAX(${CLOSE_DATE}) AS latestCloseDate,
         MAX(a.last_synced_at) AS lastSyncedAt,
         COALESCE(MAX(p.updated_at), MAX(a.last_synced_at)) AS latestPriceUpdatedAt
       FROM demat_stock_holdings h
         JOIN demat_dp_details a ON a.id = h.demat_dp_detail_id
         LEFT JOIN equity_prices p ON p.isin = h.isin
       WHERE h.demat_dp_detail_id ${AMONG_IDS}`,
      [JSON.stringify(dpIds)],
    );
    return summary ?? NOTHING;
  }

  /** By ISIN, and those of one security by demat account. */
  listHoldings(dpIds: readonly number[]): HoldingRow[] {
    return this.all(
      `SELECT h.isin, p.ticker_symbol AS ticker, p.instrument_name AS instrumentName,
         h.isin_description AS isinDescription, h.current_balance AS balance, h.pledged, h.free,
         ${CLOSE_PRICE} AS closePrice, ${CLOSE_DATE} AS closeDate,
         ${PREVIOUS_CLOSE} AS previousClose,
         h.security_classification AS securityClassification, h.asset_class AS assetClass,
         a.id AS dpDetailId, a.dp_name AS dpName, a.boid, o.user_display_name AS holderDisplayName
       FROM demat_stock_holdings h
         JOIN demat_dp_details a ON a.id = h.demat_dp_detail_id
         LEFT JOIN demat_account_holders o ON o.id = a.demat_account_holder_id
         LEFT JOIN equity_prices p ON p.isin = h.isin
       WHERE h.demat_dp_detail_id ${AMONG_IDS} ORDER BY h.isin, a.id`,
      [JSON.stringify(dpIds)],
    );
  }

  /** The most valuable first; also those that hold nothing. */
  listAccounts(dpIds: readonly number[]): AccountRow[] {
    return this.all(
      `SELECT a.id, a.dp_name AS dpName, a.boid, a.registered_for AS registeredFor, a.category,
         a.last_synced_at AS lastSyncedAt, o.user_display_name AS holderDisplayName,
         o.credential_id AS credentialId, e.email AS holderEmail,
         m.id AS profileId, m.name AS profileName, COUNT(h.id) AS holdingsCount, ${WORTH}
       FROM demat_dp_details a
         LEFT JOIN demat_account_holders o ON o.id = a.demat_account_holder_id
         LEFT JOIN emails e ON e.id = o.email_id
         LEFT JOIN demat_dp_profiles l ON l.demat_dp_detail_id = a.id
         LEFT JOIN profiles m ON m.id = l.profile_id
         LEFT JOIN demat_stock_holdings h ON h.demat_dp_detail_id = a.id
         LEFT JOIN equity_prices p ON p.isin = h.isin
       WHERE a.id ${AMONG_IDS} GROUP BY a.id
       ORDER BY totalValue DESC NULLS LAST, a.dp_name COLLATE NOCASE, a.id`,
      [JSON.stringify(dpIds)],
    );
  }

  /** Of each account the most valuable first. */
  listAccountHoldings(dpIds: readonly number[]): (DematHolding & { dpId: number })[] {
    return this.all(
      `SELECT h.demat_dp_detail_id AS dpId, h.isin, p.ticker_symbol AS ticker,
         p.instrument_name AS instrumentName, h.isin_description AS isinDescription,
         h.current_balance AS currentBalance, h.pledged, h.free, ${CLOSE_PRICE} AS closePrice,
         ${CLOSE_DATE} AS closeDate, ${VALUE} AS value,
         h.security_classification AS securityClassification, h.asset_class AS assetClass
       FROM demat_stock_holdings h LEFT JOIN equity_prices p ON p.isin = h.isin
       WHERE h.demat_dp_detail_id ${AMONG_IDS}
       ORDER BY dpId, value DESC NULLS LAST, h.current_balance DESC, h.isin`,
      [JSON.stringify(dpIds)],
    );
  }

  /** What all the holdings of an account are worth; one without holdings isn't listed. */
  listWorths(): (WorthRow & { id: number })[] {
    return this.all(
      `SELECT h.demat_dp_detail_id AS id, ${WORTH}
       FROM demat_stock_holdings h LEFT JOIN equity_prices p ON p.isin = h.isin
       GROUP BY h.demat_dp_detail_id`,
    );
  }

  getLatestCloseDate(): string | null {
    return this.latest(
      `SELECT MAX(${CLOSE_DATE}) AS latest
       FROM demat_stock_holdings h LEFT JOIN equity_prices p ON p.isin = h.isin`,
    );
  }

  getLatestSyncTime(): string | null {
    return this.latest("SELECT MAX(last_synced_at) AS latest FROM demat_dp_details");
  }

  private latest(query: string): string | null {
    return this.get<{ latest: string | null }>(query)?.latest ?? null;
  }
}
