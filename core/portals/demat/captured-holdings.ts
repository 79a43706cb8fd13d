/** Reads the list of securities that a depository's portal gives for one demat account. */
import { nextDayIso, todayIso } from "../../../common/dates";
import { isFiniteNumber, isNonEmptyString } from "../../../common/text";
import { logger } from "../../app/log";
import { toNumberOrNull, toTextOrNull } from "../../notices/captured-values";
import type { CapturedHolding } from "../../notices/captures";
import { now } from "../../platform/now";
import type { Depository } from "./depositories";
import { classifySecurity } from "./security-class";
import type { DematStockHolding } from "./store/stock-holdings";

export type HoldingFigures = Omit<
  DematStockHolding,
  "id" | "demat_dp_detail_id" | "last_synced_at" | "last_sync_type" | "updated_at"
>;

/**
 * Null when the list can't be read: then nothing is known about what is still held. That is also so
 * when it has entries and none with an ISIN and its units.
 */
export function readHoldings(depository: Depository, details: unknown): HoldingFigures[] | null {
  const { portfoliodetail: listed } = (details ?? {}) as { portfoliodetail?: unknown };
  if (!Array.isArray(listed)) return null;
  const holdings = listed.flatMap((entry: CapturedHolding | null) =>
    isNonEmptyString(entry?.isinCode) ? readHolding(depository, entry.isinCode.trim(), entry) : [],
  );
  const hasUnits = holdings.some(({ current_balance }) => current_balance !== null);
  return listed.length > 0 && !hasUnits ? null : holdings;
}

function readHolding(
  { name, tellsMore, readCloseDate }: Depository,
  isin: string,
  entry: CapturedHolding,
): HoldingFigures {
  const description = toTextOrNull(entry.isinDesc);
  const { securityClassification, assetClass } = classifySecurity(isin, description ?? "");
  if (securityClassification === "UNKNOWN" || assetClass === "UNKNOWN")
    logger.warn(`${name}: Unknown classification for ISIN`, {
      isin,
      securityClassification,
      assetClass,
    });
  return {
    isin,
    isin_description: description,
    current_balance: numberOrNull(entry.currentBalance),
    free: tellsMore ? toNumberOrNull(entry.freeBalance) : null,
    pledged: tellsMore ? toNumberOrNull(entry.pledgeBalance) : null,
    security_classification: securityClassification,
    asset_class: assetClass,
    isin_close_price: numberOrNull(entry.isinClosePrice),
    isin_close_date: unlessToCome(readCloseDate(entry.isinCloseDate)),
  };
}

/** Beside a day far ahead all other prices would be old ones. In India it can be tomorrow already. */
function unlessToCome(day: string | null): string | null {
  return day && day <= nextDayIso(todayIso(now())) ? day : null;
}

/** Also of a text, which may have commas between its digits. */
function numberOrNull(value: unknown): number | null {
  const number = toNumberOrNull(typeof value === "string" ? value.replaceAll(",", "") : value);
  return isFiniteNumber(number) ? number : null;
}
