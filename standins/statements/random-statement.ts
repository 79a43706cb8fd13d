/** Statements made by chance, with everything that real ones do, to see that each is read exactly. */
import type { TransactionType } from "../../common/records/funds";
import {
  computeFolio,
  round,
  type SampleFolio,
  type SampleStatement,
  type SampleTransaction,
} from "./statement";

/** Numbers from 0 up to 1 that are the same for the same seed. */
export function seededChance(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** What a statement writes, and what kind of transaction that is. */
export const DESCRIPTIONS: Record<
  Exclude<SampleTransaction["kind"], "note"> | "sale",
  [string, TransactionType][]
> = {
  trade: [
    ["Purchase - SIP", "PURCHASE"],
    ["Systematic Investment (12/240)", "PURCHASE"],
    ["New Fund Offer", "PURCHASE"],
    ["Dividend Reinvestment @ Rs.1.25 per unit", "PURCHASE"],
    ["Div. Reinvest", "DIVIDEND_REINVESTMENT"],
    ["Switch In - From Banyan Liquid Fund", "SWITCH_IN"],
    ["S T P In", "SWITCH_IN"],
    ["Lateral Shift In", "SWITCH_IN"],
    ["Transfer from Folio No: 5512345/01", "TRANSFER_IN"],
    ["*NAV applied 12-Apr-2023*", "PURCHASE"],
    ["Redemption - Reversed", "REDEMPTION"],
    ["SIP Purchase - Instalment 1/937 - via Online - DIRECT", "PURCHASE"],
    ["Sys. Investment (1/228)", "PURCHASE"],
    ["NORMAL SWITCH - From Alpha Low Duration Fund-Gr-(Reg Pln)-BSE", "PURCHASE"],
    ["Gifting of units-FROM Folio No: 5512345 / 11 (ASHA RAO)", "PURCHASE"],
  ],
  sale: [
    ["Redemption", "REDEMPTION"],
    ["Repurchase", "REDEMPTION"],
    ["Switch Out - To Banyan Liquid Fund", "SWITCH_OUT"],
    ["STP Out", "SWITCH_OUT"],
    ["Transfer to Folio 5512345", "TRANSFER_OUT"],
    ["Electronic clearing", "REDEMPTION"],
    ["Purchase - SIP - Payment returned", "PURCHASE"],
    ["SIP Purchase (Reversal - Code I - Cheque Dishonoured)", "PURCHASE"],
    ["Rejection - Payment not received", "REDEMPTION"],
    ["Redemption - ELECTRONIC PAYMENT - N000000000000001 , less STT", "REDEMPTION"],
    ["*Switch Out - To Alpha Equity Fund-DP-Growth", "SWITCH_OUT"],
    ["Payment - Units Extinguished", "REDEMPTION"],
    ["Gifting of units-TO Folio No: 5512345 / 11 (ASHA RAO)", "REDEMPTION"],
  ],
  tax: [
    ["*** Stamp Duty ***", "STAMP_DUTY"],
    ["*** STT Paid ***", "STT"],
    ["***Dividend paid @ Rs.2***", "DIVIDEND_PAYOUT"],
    ["***IDCW Payout @ Rs.0.11 per unit - NEFT***", "DIVIDEND_PAYOUT"],
  ],
  allotment: [
    ["Additional Allotment", "ADDITIONAL_ALLOTMENT"],
    ["Bonus 1:1", "ADDITIONAL_ALLOTMENT"],
    ["Creation of units - Segregated Portfolio 1", "ADDITIONAL_ALLOTMENT"],
    ["Additional Allotment Appln : 1112011072 - INA", "ADDITIONAL_ALLOTMENT"],
  ],
};

const NOTES = [
  "***SIP Registered (From 28/08/2011 to 28/08/2021)***",
  "***Invalid Purchase-Credit Not Received- Rs.2000.00***",
];

const PEOPLE = [
  "ASHA RAO",
  "MARIA D'SOUZA",
  "RAVI RAO (HUF)",
  "MOHAMMED ASIF",
  "J. O’NEIL & SONS",
  "RAO, ANNE-MARIE",
  "MARIA D`SOUZA",
  "KABIR RAO (MINOR) U/G: ASHA RAO",
  "M/S. RAO TRADERS @ PUNE",
];
const FUND_HOUSES = [
  "Alpha Mutual Fund",
  "Beta (India) MF",
  "Gamma Fund House",
  "Delta & Co. SIF",
  "DeltaSIF",
  "360 One/Two MUTUAL FUND",
];
const WORDS = [
  "Flexi",
  "Cap",
  "Nifty",
  "50",
  "Savings",
  "Plan",
  "Direct",
  "-",
  "(G)",
  "IDCW",
  "Fund",
];

export function randomStatement(seed: number): SampleStatement {
  const chance = seededChance(seed);
  const pick = <Item>(items: Item[]) => items[Math.floor(chance() * items.length)]!;
  const whole = (least: number, most: number) => least + Math.floor(chance() * (most - least + 1));
  const digits = (count: number) => Array.from({ length: count }, () => whole(0, 9)).join("");
  const dateAt = (part: number) =>
    new Date(Date.UTC(2023, 3, 1) + Math.floor(part * 365) * 86_400_000).toISOString().slice(0, 10);
  const nav = () => round(5 + chance() ** 3 * 4000, pick([2, 4]));

  const transaction = (date: string, held: number): SampleTransaction => {
    const kind = pick(["trade", "trade", "trade", "sale", "tax", "allotment", "note"] as const);
    if (kind === "note")
      return chance() < 0.5
        ? { kind, date, description: pick(NOTES) }
        : { kind, date, description: "Consolidation In", showsBalance: true };
    if (kind === "tax")
      return { kind, date, description: pick(DESCRIPTIONS.tax)[0], amount: whole(1, 9999) / 100 };
    if (kind === "allotment")
      return {
        kind,
        date,
        description: pick(DESCRIPTIONS.allotment)[0],
        units: whole(1, 99999) / 1000,
      };
    const isSale = kind === "sale" && held > 1;
    const units = isSale ? -round(held * chance(), 3) || -held : whole(1000, 9_999_999) / 1000;
    const price = nav();
    // Loads and duties make a small difference.
    const amount = round(units * price * (0.98 + chance() * 0.04), 2);
    const [description] = pick(isSale ? DESCRIPTIONS.sale : DESCRIPTIONS.trade);
    const gluedDigits =
      !isSale && chance() < 0.2 ? pick(["", "-"]) + whole(1, 99_999_999) : undefined;
    return { kind: "trade", date, description, amount, units, nav: price, gluedDigits };
  };

  const folio = (): SampleFolio => {
    const openingUnits = chance() < 0.5 ? 0 : whole(1, 999_999) / 1000;
    const count = whole(0, pick([3, 40]));
    const made: SampleFolio = {
      fundHouse: pick(FUND_HOUSES),
      folioNumber: digits(whole(5, 12)) + pick(["", `/${digits(2)}`, `-${digits(3)}`]),
      investorName: pick(PEOPLE),
      jointHolders: pick([[], [], [pick(PEOPLE)], [pick(PEOPLE), pick(PEOPLE)]]),
      pan: chance() < 0.2 ? "" : `ABCPR${digits(4)}F`,
      schemeCode: `${pick(["A", "BX", "117"])}${digits(2)}`,
      schemeName: `Alpha ${Array.from({ length: whole(1, 16) }, () => pick(WORDS)).join(" ")} Growth`,
      isin: chance() < 0.1 ? "" : `INF${digits(3)}A0${digits(1)}AA${digits(1)}`,
      advisor: pick(["DIRECT", "ARN", "INA000012345"]),
      registrar: pick(["CAMS", "KFINTECH"]),
      nominees: pick([null, ["", "", ""], [pick(PEOPLE), "", pick(PEOPLE)]]),
      schemeBreaksAt: chance() < 0.4 ? whole(8, 70) : undefined,
      opening: { units: openingUnits, cost: round(openingUnits * 9, 2) },
      // What a fund has written off is worth nothing, though its units are still there.
      nav: { date: "2024-03-28", value: chance() < 0.1 ? 0 : nav() },
      transactions: [],
    };
    // Only what nobody collected lies in schemes without an ISIN.
    if (!made.isin) made.schemeName += " Unclaimed";
    for (let index = 0; index < count; index++) {
      const held = computeFolio(made).closingUnits;
      made.transactions.push(transaction(dateAt(index / count), held));
    }
    const left = computeFolio(made).closingUnits;
    if (left > 0 && chance() < 0.3) made.transactions.push(saleOfAll(left, nav()));
    return made;
  };

  return {
    period: { from: "2023-04-01", to: "2024-03-31" },
    investor: {
      name: pick(PEOPLE),
      email: "asha.rao@example.in",
      mobile: pick(["", "9800000000"]),
    },
    folios: Array.from({ length: whole(1, 6) }, folio),
  };
}

function saleOfAll(units: number, nav: number): SampleTransaction {
  const amount = -round(units * nav, 2);
  return {
    kind: "trade",
    date: "2024-03-30",
    description: "Redemption",
    amount,
    units: -units,
    nav,
  };
}
