/** Folios for tests of the figures, written as short as a line of a statement. */
import type { TransactionType } from "../../../common/records/funds";
import type { FolioHistory } from "./gains";
import type { ListedRow } from "./realized";

/** Units below 0 leave; the amount follows from units and price unless it is given. */
export type Line = [
  date: string,
  type: TransactionType,
  units: number,
  nav: number,
  amount?: number,
];

export function folio(
  lines: Line[],
  details: Partial<FolioHistory["details"]> = {},
): FolioHistory<ListedRow> {
  const rows = lines.map(([date, type, units, nav, amount = units * nav], index) => ({
    id: index + 1,
    folio_id: 1,
    date,
    type,
    description: type,
    amount,
    units,
    nav,
    balance: null,
  }));
  return {
    details: {
      folioId: 1,
      folioNumber: "1234567/89",
      openingUnits: 0,
      openingUnitsDate: "2023-04-01",
      isin: "INF000A01AA1",
      schemeName: "Alpha Flexi Cap Fund",
      amcName: "Alpha Mutual Fund",
      totalCostValue: 0,
      closingUnits: rows.reduce((sum, { units }) => sum + units, details.openingUnits ?? 0),
      currentNav: 0,
      currentNavDate: "",
      prevNav: null,
      ...details,
    },
    rows,
  };
}
