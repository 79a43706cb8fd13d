import { beforeEach, expect, test } from "vitest";
import { openTestVault } from "../../store/test-vault";
import { FolioRepository, type FolioToSave } from "./folios";

const folios = new FolioRepository();

const STORED: FolioToSave = {
  folioNumber: "1234567/89",
  isin: "INF000A01011",
  investorName: "Asha Rao",
  pan: "ABCDE1234F",
  panStatus: "OK",
  kycStatus: "OK",
  nominees: ["Ravi"],
  registrar: "CAMS",
  advisor: "DIRECT",
  openingUnits: 10,
  openingUnitsDate: "2023-04-01",
  closingUnits: 30,
  closingUnitsDate: "2024-03-31",
  totalCostValue: 300,
  totalCostValueDate: "2024-03-31",
};

function statement(from: string, to: string, changed: Partial<FolioToSave> = {}): FolioToSave {
  return {
    ...STORED,
    investorName: "Asha Sharma",
    openingUnits: 1,
    openingUnitsDate: from,
    closingUnits: 99,
    closingUnitsDate: to,
    totalCostValueDate: "2025-04-02",
    ...changed,
  };
}

beforeEach(async () => {
  await openTestVault();
  folios.saveFolio(STORED);
});

const OPENING = ["Opening Units", "Opening Units Date"];
const CLOSING = [
  "Closing Units",
  "Closing Units Date",
  "Total Cost Value",
  "Total Cost Value Date",
  "Investor Name",
];

test.each<[from: string, to: string, status: string, changed?: string[]]>([
  ["2024-04-01", "2025-03-31", "ignored"],
  ["2022-04-01", "2023-03-31", "ignored"],
  ["2023-04-01", "2024-03-31", "upToDate"],
  ["2023-06-01", "2023-12-31", "upToDate"],
  ["2024-03-31", "2025-03-31", "updated", CLOSING],
  ["2022-04-01", "2023-04-01", "updated", OPENING],
  ["2022-04-01", "2024-03-31", "updated", [...OPENING, "Investor Name"]],
  ["2022-04-01", "2025-03-31", "updated", [...OPENING, ...CLOSING]],
])("stored for 2023-24, a statement from %s to %s is %s", (from, to, status, changed) => {
  const before = folios.getFolioByNumberAndIsin(STORED.folioNumber, STORED.isin)!;
  const { id, result } = folios.saveFolio(statement(from, to));
  const after = folios.getFolioById(id)!;
  expect(result.status).toBe(status);
  expect(result.changes?.map(({ field }) => field)).toEqual(changed);
  if (!changed) return expect(after).toEqual(before);
  const isEarlier = changed.includes("Opening Units");
  const isLater = changed.includes("Closing Units");
  expect(after).toMatchObject({
    opening_units: isEarlier ? 1 : 10,
    opening_units_date: isEarlier ? from : "2023-04-01",
    closing_units: isLater ? 99 : 30,
    closing_units_date: isLater ? to : "2024-03-31",
    total_cost_value_date: isLater ? "2025-04-02" : "2024-03-31",
    investor_name: changed.includes("Investor Name") ? "Asha Sharma" : "Asha Rao",
  });
});

test("tells the user which period is stored", () => {
  expect(folios.saveFolio(STORED).result.details).toBe(
    "Statement period is already processed. Existing data covers period from 01-Apr-2023 to 31-Mar-2024.",
  );
  expect(folios.saveFolio(statement("2024-04-01", "2024-05-31")).result.details).toBe(
    "Statement period is not contiguous with existing data(01-Apr-2023 to 31-Mar-2024), updates are ignored to prevent data inconsistency. Please upload the correct statement period overlapping with existing data.",
  );
});

test("lists a change of words only when more than their case differs", () => {
  const { id, result } = folios.saveFolio(
    statement("2024-03-31", "2024-05-31", {
      investorName: "ASHA RAO",
      nominees: ["Ravi", ""],
      totalCostValueDate: "2024-03-31",
    }),
  );
  expect(result.changes?.slice(2)).toEqual([
    { field: "Nominees", oldValue: ["Ravi"], newValue: '["Ravi",""]' },
  ]);
  expect(folios.getFolioById(id)).toMatchObject({
    investor_name: "ASHA RAO",
    nominees: ["Ravi", ""],
    total_cost_value: 300,
  });
});

test.each([
  ["openingUnitsDate", "Opening Units"],
  ["closingUnitsDate", "Closing Units"],
  ["totalCostValueDate", "Total Cost Value"],
] as const)("refuses a folio without its %s", (field, fact) => {
  expect(() => folios.saveFolio({ ...STORED, [field]: undefined })).toThrow(
    `Error in saving folio: ${fact} Date must be in YYYY-MM-DD format.`,
  );
});
