/** The schemes that the household holds or held, one for each ISIN, with their latest NAV. */
import { formatDisplayDate } from "../../../common/dates";
import type { FieldChange, ImportSaveResult } from "../../../common/records/statements";
import { logger } from "../../app/log";
import { isoNow } from "../../platform/now";
import { BaseRepository, inTransaction } from "../../store/base-repository";
import { differsInWords, requireIsoDate } from "./fund-rows";

export const CLASSIFICATION = [
  "scheme_code",
  "scheme_category",
  "scheme_type",
  "plan_type",
  "plan_option",
  "plan_sub_option",
  "asset_class",
  "fund_category",
] as const;

/** What kind of scheme it is; only the data service knows that. */
export type Classification = Record<(typeof CLASSIFICATION)[number], string | null>;

export interface SchemePrices {
  nav: number;
  nav_date: string;
  prev_nav: number | null;
  prev_nav_date: string | null;
}

export interface SchemeRow extends Classification {
  id: number;
  amc_id: number;
  name: string;
  isin: string;
  nav: number | null;
  nav_date: string | null;
  prev_nav: number | null;
  prev_nav_date: string | null;
  statement_id: number | null;
  created_at: string;
  updated_at: string;
}

/** What is absent of the classification stays as it is stored. */
export interface SchemeToSave extends Partial<Classification> {
  amcId: number;
  isin: string;
  name: string;
  nav?: number;
  navDate?: string;
  statementId: number;
}

const UNKNOWN = Object.fromEntries(CLASSIFICATION.map((name) => [name, null])) as Classification;
const SET_CLASSIFICATION = CLASSIFICATION.map((name) => `${name} = @${name}`).join(", ");

export class SchemeRepository extends BaseRepository {
  getSchemeByIsin(isin: string): SchemeRow | undefined {
    return this.get("SELECT * FROM mutual_fund_schemes WHERE isin = ?", [isin]);
  }

  getAllIsins(): string[] {
    return this.all<{ isin: string }>("SELECT isin FROM mutual_fund_schemes ORDER BY id").map(
      ({ isin }) => isin,
    );
  }

  getLatestNavDate(): string | null {
    return this.latest("nav_date");
  }

  getLatestUpdateTime(): string | null {
    return this.latest("updated_at");
  }

  /** Only a NAV of a later day replaces what is stored. */
  saveScheme(scheme: SchemeToSave): ImportSaveResult {
    const { amcId, isin, name, nav, navDate, statementId, ...classification } = scheme;
    requireIsoDate(navDate, "Error in saving scheme: NAV Date must be in YYYY-MM-DD format.");
    const known = this.getSchemeByIsin(isin);
    const now = isoNow();
    const values = { isin, name, nav, navDate, statementId, now };
    if (!known) {
      const { lastInsertRowid } = this.run(
        `INSERT INTO mutual_fund_schemes (amc_id, name, isin, ${CLASSIFICATION.join(", ")},
           nav, nav_date, statement_id, created_at, updated_at)
         VALUES (@amcId, @name, @isin, ${CLASSIFICATION.map((column) => `@${column}`).join(", ")},
           @nav, @navDate, @statementId, @now, @now)`,
        { ...UNKNOWN, ...classification, ...values, amcId },
      );
      return { id: Number(lastInsertRowid), result: { status: "created" } };
    }
    const { id } = known;
    if (known.nav_date && navDate <= known.nav_date) {
      const details = `NAV is already up to date (${formatDisplayDate(known.nav_date)}: ${known.nav}).`;
      return { id, result: { status: "upToDate", details } };
    }
    // The previous NAV belonged to the one that goes: beside the new one it would make weeks a day.
    this.run(
      `UPDATE mutual_fund_schemes SET name = @name, ${SET_CLASSIFICATION}, nav = @nav,
         nav_date = @navDate, prev_nav = NULL, prev_nav_date = NULL, statement_id = @statementId,
         updated_at = @now WHERE isin = @isin`,
      { ...known, ...classification, ...values },
    );
    const changes: FieldChange[] = [];
    if (differsInWords(known.name, name))
      changes.push({ field: "Name", oldValue: known.name, newValue: name });
    if (known.nav !== nav) changes.push({ field: "NAV", oldValue: known.nav, newValue: nav });
    changes.push({ field: "NAV Date", oldValue: known.nav_date, newValue: navDate });
    return { id, result: { status: "updated", changes } };
  }

  /** Follows the data service, also back to an older NAV; what the service leaves empty is cleared. */
  updateSchemeDetails(isin: string, details: Classification & SchemePrices): { changes: number } {
    const { changes } = this.run(
      `UPDATE mutual_fund_schemes SET ${SET_CLASSIFICATION}, nav = @nav, nav_date = @nav_date,
         prev_nav = @prev_nav, prev_nav_date = @prev_nav_date, updated_at = @now
       WHERE isin = @isin`,
      { ...details, isin, now: isoNow() },
    );
    return { changes };
  }

  /** In one transaction; a scheme that fails undoes no other. Answers how many were written. */
  updateSchemes(schemes: (Classification & SchemePrices & { isin: string })[]): number {
    return inTransaction(() => {
      let written = 0;
      for (const { isin, ...details } of schemes) {
        try {
          written += this.updateSchemeDetails(isin, details).changes;
        } catch (error) {
          // On a full disk the engine ends the transaction; the others would be written by themselves.
          if (!this.getDatabase().inTransaction) throw error;
          logger.error(`SchemeRepository: The details of ${isin} could not be stored`, error);
        }
      }
      return written;
    });
  }

  private latest(column: "nav_date" | "updated_at"): string | null {
    const row = this.get<{ latest: string | null }>(
      `SELECT MAX(${column}) AS latest FROM mutual_fund_schemes`,
    );
    return row?.latest ?? null;
  }
}
