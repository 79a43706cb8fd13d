import { beforeEach, expect, test } from "vitest";
import { openTestVault } from "../../store/test-vault";
import { AmcRepository } from "./fund-houses";
import { SchemeRepository } from "./schemes";

const schemes = new SchemeRepository();
const ISIN = "INF000A01011";
const scheme = { isin: ISIN, name: "Asha Growth Fund", statementId: 1 };
const CLASSIFIED = {
  scheme_code: "140001",
  scheme_category: "Equity Scheme - Flexi Cap",
  scheme_type: "Open Ended",
  plan_type: "Direct",
  plan_option: "Growth",
  plan_sub_option: "",
  asset_class: "Equity",
  fund_category: "Flexi Cap",
};
let amcId: number;

beforeEach(async () => {
  await openTestVault();
  amcId = new AmcRepository().saveAMC("Asha Mutual Fund", 1).id;
});

test("knows a fund house by its exact name", () => {
  const houses = new AmcRepository();
  expect(houses.saveAMC("Asha Mutual Fund", 2)).toEqual({
    id: amcId,
    result: { status: "upToDate" },
  });
  expect(houses.saveAMC("ASHA Mutual Fund", 2).result.status).toBe("created");
});

test("takes a NAV of a later day only, and lets the previous one go with the old", () => {
  expect(schemes.getLatestNavDate()).toBeNull();
  expect(schemes.getLatestUpdateTime()).toBeNull();
  const save = (navDate: string, nav: number, name = scheme.name) =>
    schemes.saveScheme({ ...scheme, name, amcId, nav, navDate }).result;
  schemes.saveScheme({ ...scheme, ...CLASSIFIED, amcId, nav: 20, navDate: "2024-01-05" });
  const prices = { nav: 21, nav_date: "2024-01-08", prev_nav: 20, prev_nav_date: "2024-01-05" };
  expect(schemes.updateSchemeDetails(ISIN, { ...CLASSIFIED, ...prices })).toEqual({ changes: 1 });
  expect(schemes.updateSchemeDetails("INF0", { ...CLASSIFIED, ...prices })).toEqual({ changes: 0 });

  expect(save("2024-01-08", 25)).toEqual({
    status: "upToDate",
    details: "NAV is already up to date (08-Jan-2024: 21).",
  });
  expect(schemes.getSchemeByIsin(ISIN)).toMatchObject(prices);

  expect(save("2024-02-01", 30, "ASHA GROWTH FUND").changes).toEqual([
    { field: "NAV", oldValue: 21, newValue: 30 },
    { field: "NAV Date", oldValue: "2024-01-08", newValue: "2024-02-01" },
  ]);
  expect(schemes.getSchemeByIsin(ISIN)).toMatchObject({
    ...CLASSIFIED,
    name: "ASHA GROWTH FUND",
    nav: 30,
    prev_nav: null,
    prev_nav_date: null,
  });
  expect(schemes.getLatestNavDate()).toBe("2024-02-01");
});

test("refuses a scheme without the date of its NAV", () => {
  expect(() => schemes.saveScheme({ ...scheme, amcId })).toThrow(
    "Error in saving scheme: NAV Date must be in YYYY-MM-DD format.",
  );
});
