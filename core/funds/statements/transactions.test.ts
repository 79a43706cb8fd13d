import { describe, expect, it } from "vitest";
import { parseNumber, parseStatementDate, roundToDecimal } from "./figures";
import { determineTransactionType, readTransactionLine } from "./transactions";

describe("a transaction's kind", () => {
  it.each([
    ["Repurchase", "REDEMPTION"],
    ["Purchase - via Internet", "PURCHASE"],
    ["Dividend Reinvestment", "PURCHASE"],
    ["Div. Reinvest", "DIVIDEND_REINVESTMENT"],
    ["IDCW Div paid", "DIVIDEND_PAYOUT"],
    ["*** IDCW Payout ***", "DIVIDEND_PAYOUT"],
    ["IDCW Reinvested", "DIVIDEND_REINVESTMENT"],
    ["IDCW Reinvestment", "PURCHASE"],
    ["Switch Out - To Alpha Fund IDCW", "SWITCH_OUT"],
    ["Switch Out - In favour of another scheme", "SWITCH_OUT"],
    ["Switch-In from Liquid", "SWITCH_IN"],
    ["Transfer Out", "TRANSFER_OUT"],
    ["Transfer from another folio", "TRANSFER_IN"],
    ["Transfer to folio 12345", "TRANSFER_OUT"],
    ["S T P Out", "SWITCH_OUT"],
    ["STP in", "SWITCH_IN"],
    ["Lateral Shift Out", "SWITCH_OUT"],
    ["LateralShift In", "SWITCH_IN"],
    ["*** Stamp Duty ***", "STAMP_DUTY"],
    ["*** STT Paid ***", "STT"],
    ["Address changed", "OTHER"],
  ])("%s is %s", (description, type) => {
    expect(determineTransactionType(description, 0, 0, 0)).toBe(type);
  });

  it.each([
    ["Switch Out - To Alpha Liquid Fund - Daily IDCW Reinvestment", -10, "SWITCH_OUT"],
    ["Switch In - From Alpha Liquid Fund - Daily Dividend", 10, "SWITCH_IN"],
    ["S T P Out - To Alpha Diversified Fund", -10, "SWITCH_OUT"],
    ["SIP Redemption", -10, "REDEMPTION"],
    ["Payment to individual", -10, "REDEMPTION"],
    ["IDCW @ Rs. 0.25", 10, "PURCHASE"],
    ["Systematic Withdrawal, less TDS, STT", -10, "REDEMPTION"],
    ["Initial Allotment, less Stamp Duty", 10, "PURCHASE"],
    ["Purchase - SIP - Payment returned", -10, "PURCHASE"],
    ["Div. Reinvest - Reversed", -10, "DIVIDEND_REINVESTMENT"],
  ])("%s of %d units is %s", (description, units, type) => {
    expect(determineTransactionType(description, units, units * 20, 20)).toBe(type);
  });

  it("follows the sign of the units when no word tells", () => {
    expect(determineTransactionType("Electronic", 10, 200, 20)).toBe("PURCHASE");
    expect(determineTransactionType("Electronic", -10, -200, 20)).toBe("REDEMPTION");
    expect(determineTransactionType("Electronic", -10, 0, 20)).toBe("OTHER");
  });
});

describe("a transaction's line", () => {
  const figures = (line: string, unitsBefore?: number) => {
    const read = readTransactionLine(line, unitsBefore);
    return read && [read.description, read.amount, read.units, read.nav, read.balance];
  };

  it.each([
    // A digit of the description that ran into the amount is taken off again.
    ["Purchase 12,500.00 100.000 25.00 100.000", ["Purchase", 2500, 100, 25, 100]],
    ["Purchase 2402,500.00 100.000 25.00 100.000", ["Purchase", 2500, 100, 25, 100]],
    [
      "Transfer In 5512345678902,500.45 100.000 25.00 100.000",
      ["Transfer In", 2500.45, 100, 25, 100],
    ],
    // Within a twentieth of what the units cost, and far from it whatever is taken off.
    ["Purchase 2,400.00 100.000 25.00 100.000", ["Purchase", 2400, 100, 25, 100]],
    ["Purchase 7,777.00 100.000 25.00 100.000", ["Purchase", 7777, 100, 25, 100]],
    // A hyphen of the description is no minus.
    ["Purchase (5/12)-2,500.00 100.000 25.00 100.000", ["Purchase (5/12)", 2500, 100, 25, 100]],
    ["Redemption -200.00 -10.000 20.00 0.000", ["Redemption", -200, -10, 20, 0]],
    ["Redemption (200.00) (10.000) 20.00 0.000", ["Redemption", -200, -10, 20, 0]],
    ["*** STT Paid *** 1.2345", ["*** STT Paid ***", 1.2345, 0, 0, 0]],
    ["Bonus 1:1 100.000 200.000", ["Bonus 1:1", 0, 100, 0, 200]],
    ["Anything at all5.0005.000", ["Anything at all", 0, 5, 0, 5]],
    [
      "***IDCW Payout @ Rs.4.00 per unit - BANK OF BETA -80,000.00",
      ["***IDCW Payout @ Rs.4.00 per unit - BANK OF BETA -", 80000, 0, 0, 0],
    ],
    // Money that a note speaks of, and an amount that can't be told from the account's number.
    ["***SIP registered for IDCW plan - each month 5,000.00", null],
    ["***Dividend warrant sent once more for Rs. 5,000.00", null],
    ["***Dividend @ Rs.2 - A/c 1234580,000.00", null],
    ["Address changed", null],
    ["Purchase 2,500.00 100.00 25.00 100.000", null],
  ])("%s", (line, expected) => {
    expect(figures(`10-Apr-2023 ${line}`)).toEqual(expected);
  });

  it("finds where a balance begins that touches the price", () => {
    const short = "10-Apr-2023 Purchase1,000.00100.00010.00100.000";
    expect(figures(short, 0)).toEqual(["Purchase", 1000, 100, 10, 100]);
    const long = "10-Apr-2023 Purchase4,512.34100.00045.1234200.000";
    expect(figures(long, 100)).toEqual(["Purchase", 4512.34, 100, 45.1234, 200]);
    // The balances of an accepted folio may be a little off.
    expect(figures(short, 0.05)).toEqual(["Purchase", 1000, 100, 10, 100]);
  });
});

describe("figures", () => {
  it.each([
    ["31-Jan-2024", "2024-01-31"],
    ["2024-01-31", "2024-01-31"],
    ["12/05/2024", "2024-05-12"],
    ["05/13/2024", "2024-05-13"],
    ["29-FEB-2024", "2024-02-29"],
  ])("%s is %s", (text, date) => expect(parseStatementDate(text)).toBe(date));

  it.each(["31-Feb-2024", "01-Foo-2024", "13/13/2024", "1-Jan-2024", "01-Jan-2024 ", ""])(
    "refuses the date %j",
    (text) => {
      expect(() => parseStatementDate(text)).toThrow(
        "Error in parsing date, Please try again with a valid file",
      );
    },
  );

  it("reads numbers, and never makes one up", () => {
    expect(["1,23,456.50", "(10.000)", "-2.5", "", undefined].map(parseNumber)).toEqual([
      123456.5, -10, -2.5, 0, 0,
    ]);
    expect(() => parseNumber("(10.000")).toThrow();
    expect([2.0005, -2.5].map((value) => roundToDecimal(value, 0))).toEqual([2, -2]);
  });
});
