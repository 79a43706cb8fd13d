/**
 * The latest close prices, one row for each security. They can always be fetched again, so they are no
 * change of the household's data.
 */
import { isDiskFull } from "../../app/disk-full";
import { logger } from "../../app/log";
import { readDate, readPrice, readText } from "../../data-service/received-values";
import { isoNow } from "../../platform/now";
import { BaseRepository } from "../../store/base-repository";

/** A price as the service sends it. */
type EquityPriceRow = {
  [Column in
    | "isin"
    | "ticker_symbol"
    | "instrument_name"
    | "series"
    | "segment"
    | "close_price"
    | "prev_close_price"
    | "price_date"
    | "source"]?: unknown;
};

export interface StoredPrices {
  inserted: number;
  updated: number;
  errored: number;
  total: number;
}

export class EquityPriceRepository extends BaseRepository {
  /**
   * One that can't be stored stops no other, and leaves the price that was there before. On a full disk
   * none can be.
   */
  upsertBatch(rows: readonly (EquityPriceRow | null)[]): StoredPrices {
    const counts = { inserted: 0, updated: 0, errored: 0, total: rows.length };
    const now = isoNow();
    for (const row of rows) {
      try {
        counts[this.upsert(row ?? {}, now)]++;
      } catch (error) {
        if (isDiskFull(error)) throw error;
        const isin = readText(row?.isin);
        logger.error("EquityPriceRepository: failed to upsert ISIN", isin, error);
        counts.errored++;
      }
    }
    return counts;
  }

  getLatestUpdateTime(): string | null {
    const row = this.get<{ latest: string | null }>(
      "SELECT MAX(updated_at) AS latest FROM equity_prices",
    );
    return row?.latest ?? null;
  }

  private upsert(row: EquityPriceRow, now: string): "inserted" | "updated" {
    const isin = readText(row.isin);
    const price = readPrice(row.close_price);
    if (isin === null || price === null) throw new Error("It has no ISIN or no close price");
    const isKnown = this.get("SELECT 1 FROM equity_prices WHERE isin = ?", [isin]) !== undefined;
    this.run(
      `INSERT OR REPLACE INTO equity_prices (isin, ticker_symbol, instrument_name, series, segment,
         close_price, prev_close_price, price_date, source, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        isin,
        readText(row.ticker_symbol),
        readText(row.instrument_name),
        readText(row.series),
        readText(row.segment),
        price,
        readPrice(row.prev_close_price),
        readDate(row.price_date),
        readText(row.source),
        now,
        now,
      ],
    );
    return isKnown ? "updated" : "inserted";
  }
}
