/** Tells what happens to a sample folio over the years, and turns it into a statement's folio. */
import { SCHEMES, type SchemeRecord } from "../data-service/catalogue";
import { computeFolio, round, type SampleFolio, type SampleTransaction } from "./statement";

type Holder = Pick<SampleFolio, "investorName" | "pan" | "folioNumber" | "nominees">;

/** Since then the state takes a share of every purchase. */
const STAMP_DUTY_SINCE = "2020-07-01";

/** One folio as it grows; its prices rise to what the data service says today. */
export class FolioStory {
  private readonly transactions: SampleTransaction[] = [];
  private readonly scheme: SchemeRecord;

  /** `opening`: what was there before the statement begins. */
  constructor(
    isin: string,
    private readonly until: string,
    private readonly holder: Holder,
    private readonly opening = { units: 0, cost: 0 },
  ) {
    this.scheme = SCHEMES.find((scheme) => scheme.isin === isin)!;
  }

  buy(wanted: string, description: string, amount: number): void {
    const date = workingDay(wanted);
    const duty = date < STAMP_DUTY_SINCE ? 0 : round(amount * 0.00005, 2);
    const paid = round(amount - duty, 2);
    const nav = this.priceOn(date);
    const units = round(paid / nav, 3);
    this.transactions.push({ kind: "trade", date, description, amount: paid, units, nav });
    if (duty > 0)
      this.transactions.push({
        kind: "tax",
        date,
        description: "*** Stamp Duty ***",
        amount: duty,
      });
  }

  /** Sells a share of the units that were there on that day and answers the proceeds. */
  sell(wanted: string, description: string, share: number): number {
    const date = workingDay(wanted);
    const nav = this.priceOn(date);
    const units = round(this.unitsOn(date) * share, 3);
    const amount = round(units * nav, 2);
    this.transactions.push({
      kind: "trade",
      date,
      description,
      amount: -amount,
      units: -units,
      nav,
    });
    if (this.scheme.asset_class === "Equity")
      this.transactions.push({
        kind: "tax",
        date,
        description: "*** STT Paid ***",
        amount: round(amount * 0.00001, 2),
      });
    return amount;
  }

  /** So many rupees for each unit that is there on that day, paid out or put back in. */
  dividend(wanted: string, perUnit: number, isReinvested = false): void {
    const date = workingDay(wanted);
    const amount = round(this.unitsOn(date) * perUnit, 2);
    const nav = this.priceOn(date);
    this.transactions.push(
      isReinvested
        ? {
            ...{ kind: "trade", date, description: "IDCW Reinvested", amount, nav },
            units: round(amount / nav, 3),
          }
        : { kind: "tax", date, description: "*** IDCW Payout ***", amount },
    );
  }

  /** The bank didn't pay the latest purchase, so it is taken back. */
  bounce(): void {
    const purchase = this.transactions.findLast((each) => each.kind === "trade");
    if (purchase?.kind !== "trade") return;
    const { amount, units } = purchase;
    const description = `${purchase.description} - Payment returned`;
    this.transactions.push({ ...purchase, description, amount: -amount, units: -units });
  }

  finish(): SampleFolio {
    const { scheme, until } = this;
    const date = workingDay(until, -1);
    return {
      ...this.holder,
      fundHouse: scheme.amc_name,
      schemeCode: `${scheme.amc_name[0]}${scheme.scheme_code.slice(-3)}D`,
      schemeName: scheme.scheme_name,
      isin: scheme.isin,
      advisor: "DIRECT",
      registrar: scheme.amc_name.startsWith("Kaveri") ? "KFINTECH" : "CAMS",
      opening: this.opening,
      nav: { date, value: this.priceOn(date) },
      transactions: this.transactions.toSorted((one, other) => one.date.localeCompare(other.date)),
    };
  }

  private unitsOn(date: string): number {
    const transactions = this.transactions.filter((each) => each.date <= date);
    return computeFolio({ ...this.finish(), transactions }).closingUnits;
  }

  /** Steady growth with a gentle swing for shares, and none for bonds. */
  private priceOn(date: string): number {
    const isEquity = this.scheme.asset_class === "Equity";
    const years = (Date.parse(this.until) - Date.parse(date)) / (365.25 * 24 * 3_600_000);
    const swing = isEquity ? 1 - 0.07 * Math.sin(years * 4.1) : 1;
    return round(this.scheme.nav * Math.exp(-years * (isEquity ? 0.14 : 0.068)) * swing, 4);
  }
}

/** Months count on through the years; day 0 is the last day of the month before. */
export function isoDate(month: number, day: number): string {
  return new Date(Date.UTC(Math.floor(month / 12), month % 12, day)).toISOString().slice(0, 10);
}

function workingDay(date: string, step = 1): string {
  const day = new Date(`${date}T00:00:00Z`);
  while (day.getUTCDay() % 6 === 0) day.setUTCDate(day.getUTCDate() + step);
  return day.toISOString().slice(0, 10);
}
