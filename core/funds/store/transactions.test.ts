import { beforeEach, expect, test } from "vitest";
import type { TransactionType } from "../../../common/records/funds";
import type { Connection } from "../../store/connection";
import { openTestVault } from "../../store/test-vault";
import { FolioLinkRepository } from "./folio-links";
import { MutualFundFolioProfileRepository } from "./folio-owners";
import { FolioRepository } from "./folios";
import { AmcRepository } from "./fund-houses";
import { SchemeRepository } from "./schemes";
import { TransactionRepository } from "./transactions";

const transactions = new TransactionRepository();
const owners = new MutualFundFolioProfileRepository();
const ISIN = "INF000A01011";
let db: Connection;
let folioIds: number[];
let profileIds: number[];

beforeEach(async () => {
  db = (await openTestVault()).database.getDatabase();
  const amcId = new AmcRepository().saveAMC("Asha Mutual Fund", 1).id;
  const scheme = { amcId, isin: ISIN, name: "Asha Growth Fund", statementId: 1 };
  new SchemeRepository().saveScheme({ ...scheme, nav: 20, navDate: "2024-01-05" });
  folioIds = ["1/1", "2/2"].map((folioNumber) => saveFolio(folioNumber));
  profileIds = ["Asha Rao", "Zoya Rao"].map((name) =>
    Number(db.prepare("INSERT INTO profiles (name) VALUES (?)").run(name).lastInsertRowid),
  );
});

function saveFolio(folioNumber: string): number {
  const nobody = { investorName: "", pan: "", panStatus: "", kycStatus: "", nominees: [] };
  return new FolioRepository().saveFolio({
    ...nobody,
    folioNumber,
    isin: ISIN,
    registrar: "",
    advisor: "",
    openingUnits: 0,
    openingUnitsDate: "2023-04-01",
    closingUnits: 0,
    closingUnitsDate: "2024-03-31",
    totalCostValue: 0,
    totalCostValueDate: "2024-03-31",
  }).id;
}

function save(folioId: number, date: string, type: TransactionType = "PURCHASE", isin = ISIN) {
  const figures = { amount: 100, units: 10, nav: 10, balance: 10 };
  const line = { date, type, description: type, ...figures };
  transactions.saveTransactions([line], { folioId, isin, statementId: 1 });
  return db.prepare("SELECT MAX(id) FROM mutual_fund_transactions").pluck().get() as number;
}

test.each([
  [() => save(0, "2023-05-01"), "Folio number is missing"],
  [() => save(99, "2023-05-01"), "Folio number is missing"],
  [() => save(folioIds[0]!, "01-May-2023"), "Transaction date must be in YYYY-MM-DD format."],
  [() => save(folioIds[0]!, "2023-05-01", "OTHER", "INF0"), "Scheme with ISIN INF0 does not exist"],
])("refuses a transaction that belongs nowhere (%#)", (attempt, reason) => {
  expect(attempt).toThrow(`Error in saving transaction: ${reason}`);
});

test("filters recent transactions, and still offers the types that a filter leaves out", () => {
  const [first, second] = folioIds as [number, number];
  const days = ["2023-05-01", "2023-06-01", "2023-06-01", "2023-07-01"];
  const [, june, alsoJune, july] = days.map((date) => save(first, date));
  const sale = save(second, "2023-08-01", "REDEMPTION");
  const ask = (query: object) => transactions.getRecentTransactions({ folioIds, ...query });
  const ids = (query: object) => ask(query).rows.map(({ id }) => id);

  expect(ids({ dateFrom: "2023-06-01", dateTo: "2023-07-01" })).toEqual([july, alsoJune, june]);
  expect(ids({ folioIds: [second] })).toEqual([sale]);
  expect(ask({ folioIds: [] })).toEqual({ rows: [], totalCount: 0, availableTypes: [] });
  expect(ask({ types: ["REDEMPTION"], pageSize: 1 })).toMatchObject({
    rows: [{ id: sale, folioNumber: "2/2", schemeName: "Asha Growth Fund", profileName: null }],
    totalCount: 1,
    availableTypes: [
      { type: "PURCHASE", count: 4 },
      { type: "REDEMPTION", count: 1 },
    ],
  });
  // A folio of nobody's stands between "Asha" and "Zoya".
  owners.assignFromImport(first, profileIds[1]!);
  expect(ids({ sortBy: "profileName", sortDir: "asc" })[0]).toBe(sale);
  owners.assignFromImport(first, profileIds[0]!);
  expect(ids({ sortBy: "profileName", sortDir: "asc" })[4]).toBe(sale);
  expect(ids({ sortBy: "id; DROP TABLE profiles" })).toEqual(ids({}));
});

test("gives pages of 1 to 100 transactions", () => {
  const ids = Array.from({ length: 130 }, () => save(folioIds[0]!, "2023-05-01")).reverse();
  const page = (number: number, pageSize: number) =>
    transactions
      .getRecentTransactions({ folioIds, page: number, pageSize })
      .rows.map(({ id }) => id);
  expect(page(2, 25)).toEqual(ids.slice(50, 75));
  expect(page(1, 500)).toEqual(ids.slice(100));
  expect(page(-1, 0)).toEqual(ids.slice(0, 1));
});

test("an import moves only the owner that an import has set", () => {
  const [folio] = folioIds as [number];
  const [asha, zoya] = profileIds as [number, number];
  const owner = () =>
    db.prepare("SELECT profile_id, source FROM mutual_fund_folio_profiles").raw().get();
  owners.assignFromImport(folio, asha);
  owners.assignFromImport(folio, zoya);
  expect(owner()).toEqual([zoya, "import"]);
  owners.setFromUser(folio, asha);
  owners.assignFromImport(folio, zoya);
  expect(owner()).toEqual([asha, "manual"]);
  owners.clearProfile(folio);
  expect(owner()).toBeUndefined();
  owners.assignFromImport(folio, zoya);
  expect(owner()).toEqual([zoya, "import"]);
});

test("the first contact of a folio stays its primary one", () => {
  const [folio] = folioIds as [number];
  db.exec("INSERT INTO pans (pan) VALUES ('ABCDE1234F'), ('ABCDE1234G')");
  const links = new FolioLinkRepository();
  for (const pan of [1, 2, 1]) links.linkFolioTo("pan", folio, pan);
  const stored = db.prepare("SELECT pan_id, is_primary FROM mutual_fund_folio_pans").raw().all();
  expect(stored).toEqual([
    [1, 1],
    [2, 0],
  ]);
});
