/** A folio with its scheme, fund house, owner and contacts, as one row. */
import type { FolioDetails, FolioXirrDetails } from "../../../common/records/funds";

/** `pan` and `email` are the folio's own, from its statements; its owner may have others. */
export interface Holding extends Omit<FolioDetails, "nominees"> {
  /** A list of names as JSON text. */
  nominees: string | null;
  amc_id: number;
  prev_nav: number | null;
  nav_updated_at: string;
}

export function detailsOf(holding: Holding): FolioXirrDetails {
  return {
    folioId: holding.id,
    folioNumber: holding.folio_number,
    openingUnits: holding.opening_units ?? 0,
    openingUnitsDate: holding.opening_units_date ?? "",
    isin: holding.isin,
    schemeName: holding.scheme_name,
    amcName: holding.amc_name,
    totalCostValue: holding.total_cost_value ?? 0,
    closingUnits: holding.closing_units ?? 0,
    currentNav: holding.nav ?? 0,
    currentNavDate: holding.nav_date ?? "",
    prevNav: holding.prev_nav,
  };
}
