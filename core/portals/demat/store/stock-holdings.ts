/** The securities in the demat accounts, one row for each account and ISIN. */
import type { AssetClass, SecurityClassification } from "../security-class";
import { CapturedRepository, type Synced } from "./captured-repository";

export interface DematStockHolding extends Synced {
  id: number;
  demat_dp_detail_id: number;
  isin: string;
  isin_description: string | null;
  current_balance: number | null;
  pledged: number | null;
  free: number | null;
  security_classification: SecurityClassification;
  asset_class: AssetClass;
  isin_close_price: number | null;
  isin_close_date: string | null;
}

const KEY = ["demat_dp_detail_id", "isin"] as const;
const COLUMNS = [
  "isin_description",
  "current_balance",
  "pledged",
  "free",
  "security_classification",
  "asset_class",
  "isin_close_price",
  "isin_close_date",
  "last_synced_at",
  "last_sync_type",
] as const;

export class DematStockHoldingRepository extends CapturedRepository<
  DematStockHolding,
  (typeof KEY)[number],
  (typeof COLUMNS)[number]
> {
  constructor() {
    super("demat_stock_holdings", KEY, COLUMNS);
  }

  getByDpDetailIdAndIsin(dpId: number, isin: string): DematStockHolding | undefined {
    return this.getByKey({ demat_dp_detail_id: dpId, isin: isin.trim() });
  }

  createOrUpdateHolding(fields: Parameters<typeof this.createOrUpdate>[0]): DematStockHolding {
    const isin = fields.isin.trim();
    if (!isin) throw new Error("ISIN cannot be empty.");
    return this.createOrUpdate({ ...fields, isin });
  }

  /** Drops what the portal no longer lists; without any ISIN that is all. Answers how many went. */
  deleteByDpDetailIdExceptIsins(dpId: number, isins: readonly string[]): number {
    const kept = isins.map((isin) => isin.trim());
    return this.run(
      `DELETE FROM demat_stock_holdings
       WHERE demat_dp_detail_id = ? AND isin NOT IN (SELECT value FROM json_each(?))`,
      [dpId, JSON.stringify(kept)],
    ).changes;
  }

  getAllUniqueIsins(): string[] {
    const rows = this.all<{ isin: string }>(
      "SELECT DISTINCT isin FROM demat_stock_holdings ORDER BY isin",
    );
    return rows.map(({ isin }) => isin);
  }
}
