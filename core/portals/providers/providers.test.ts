/** What is made of the texts on the portals' pages. */
import { describe, expect, test } from "vitest";
import { figuresOf, missingIn } from "./epfo";
import { holdingsIn } from "./nsdl";
import { classifyDpNameResolveError } from "./participant-name";

describe("NSDL", () => {
  const row = {
    link: "INE901A01016",
    target: "showInvestorSOTView.do?isin=ine901a01016",
    description: "MILLS",
    balance: "1,250.50",
    price: "Rs. 1,510.00",
  };
  const read = (...rows: Partial<typeof row>[]) =>
    holdingsIn({
      text: "",
      priceDate: "5-Mar-2025",
      rows: rows.map((each) => ({ ...row, ...each })),
    });

  test("a row gives its figures, and none where a cell holds no number", () => {
    const known = { isinCode: "INE901A01016", isinDesc: "MILLS", isinCloseDate: "2025-03-05" };
    expect(read({}, { link: "DETAILS", balance: "", price: "-" })).toEqual([
      { ...known, currentBalance: 1250.5, isinClosePrice: 1510 },
      known,
    ]);
  });

  test.each([
    ["No Transaction Recorded", []],
    ["Total Value of Holdings (Rs.) : 0.00", []],
    ["Total Value of Holdings: Rs. 1,23,456.00", null],
    ["Total Value of Holdings", null],
    ["Please wait", null],
  ])("without rows, %j means %j", (text, expected) => {
    expect(holdingsIn({ text, priceDate: "", rows: [] })).toEqual(expected);
  });

  test.each([
    [{ name: "HttpAuthError", message: "no", status: 403 }, "auth"],
    [{ name: "HttpClientError", message: "no", status: 404 }, "not_found"],
    [{ name: "HttpNetworkError", message: "Request ended after 10000ms" }, "network"],
    [{ name: "Error", message: "Not authenticated. Please sign in to continue." }, "auth"],
    [{ name: "Error", message: "?" }, "unknown"],
  ])("a participant without a name because of %j counts as %s", (error, reason) => {
    expect(classifyDpNameResolveError(error)).toBe(reason);
  });
});

describe("the provident fund", () => {
  const row = {
    isSettled: true,
    hasFailed: false,
    balance: "Rs. 1,20,000",
    employee: "70000",
    employer: "",
  };
  const page = { rows: [row, row], total: "", name: "ASHA RAO", establishment: ["MILLS"] };

  test("the page's own total goes before the rows' sum", () => {
    expect(figuresOf(page)).toMatchObject({
      total_epf_balance: 240_000,
      epf_employee_share: 140_000,
      epf_employer_share: 0,
      current_establishment_id: null,
    });
    expect(figuresOf({ ...page, total: "₹ 1,50,000.50" }).total_epf_balance).toBe(150_000.5);
  });

  test("a balance that it couldn't load is missing in the sum, not in the page's own total", () => {
    const failed = { ...row, hasFailed: true };
    const rows = [row, { ...failed, balance: "", employee: "" }];
    expect(figuresOf({ ...page, rows })).toMatchObject({ lacksBalance: true });
    const { lacksBalance, ...told } = figuresOf({ ...page, rows, total: "1,50,000" });
    expect(lacksBalance).toBeUndefined();
    // The shares that did load are those of one employment.
    expect(told).toMatchObject({ total_epf_balance: 150_000, epf_employee_share: null });
    expect(figuresOf({ ...page, rows: [row, failed] }).lacksBalance).toBeUndefined();
    // Some pages only add up what has loaded.
    for (const total of ["1,20,000", "0"])
      expect(figuresOf({ ...page, rows, total })).toMatchObject({
        lacksBalance: true,
        total_epf_balance: 120_000,
        epf_employee_share: 70_000,
      });
  });

  test("says what is missing, and takes an empty account", () => {
    const login = { uan: "100", password: "x" };
    expect(missingIn({ ...login, ...figuresOf({ ...page, total: "0" }) })).toEqual([]);
    expect(missingIn({ uan: " ", total_epf_balance: -1 })).toEqual([
      "uan",
      "password",
      "member_name",
      "total_epf_balance",
    ]);
  });
});
