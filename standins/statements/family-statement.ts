/**
 * The statement of a made-up family, for demonstrations: three years of monthly savings, a tax
 * saver every winter, one switch and one redemption, in schemes that the data service's double knows.
 */
import { SCHEMES, type SchemeRecord } from "../data-service/catalogue";
import {
  computeFolio,
  round,
  type SampleFolio,
  type SampleStatement,
  type SampleTransaction,
} from "./statement";

const ASHA = { investorName: "ASHA RAO", pan: "ABCPR1234F" };
const VIKRAM = { investorName: "VIKRAM RAO", pan: "BCDPR2345G" };
const MEERA = { investorName: "MEERA RAO", pan: "CDEPR3456H" };

/** Ends with the last full month before `today`. */
export function familyStatement(today: Date): SampleStatement {
  const lastMonth = today.getUTCFullYear() * 12 + today.getUTCMonth() - 1;
  const firstMonth = lastMonth - 35;
  const to = isoDate(lastMonth + 1, 0);
  const open = (isin: string, owner: typeof ASHA, folioNumber: string, nominee: string) =>
    new FolioStory(SCHEMES.find((scheme) => scheme.isin === isin)!, to, {
      ...owner,
      folioNumber,
      nominees: [nominee, "", ""],
    });

  const flexiCap = open("INF101B01020", ASHA, "91020334/51", "VIKRAM RAO");
  const liquid = open("INF101B01038", ASHA, "91020334/67", "VIKRAM RAO");
  const taxSaver = open("INF202K01023", ASHA, "4456712/08", "VIKRAM RAO");
  const smallCap = open("INF202K01015", VIKRAM, "4460915/22", "ASHA RAO");
  const index = open("INF303S01018", VIKRAM, "7781204417", "ASHA RAO");
  const shortDuration = open("INF303S01026", MEERA, "7781350926", "ASHA RAO");

  liquid.buy(isoDate(firstMonth, 8), "Purchase", 300_000);
  shortDuration.buy(isoDate(firstMonth, 20), "Purchase", 150_000);
  for (let month = firstMonth; month <= lastMonth; month++) {
    const number = month - firstMonth + 1;
    if (number % 3 === 0) flexiCap.buy(isoDate(month, 5), "Purchase - SIP", 15_000);
    if (number % 2 === 0) smallCap.buy(isoDate(month, 10), "Purchase - SIP", 10_000);
    if (number % 3 === 1) index.buy(isoDate(month, 15), "Purchase - Systematic Investment", 12_000);
    if (month % 12 === 0) taxSaver.buy(isoDate(month, 22), "Purchase", 75_000);
  }
  const switched = liquid.sell(
    isoDate(lastMonth - 14, 12),
    "Switch Out - To Banyan Flexi Cap",
    0.4,
  );
  flexiCap.buy(isoDate(lastMonth - 14, 13), "Switch In - From Banyan Liquid", switched);
  smallCap.sell(isoDate(lastMonth - 5, 18), "Redemption", 0.25);

  return {
    period: { from: isoDate(firstMonth, 1), to },
    investor: { name: "ASHA RAO", email: "asha.rao@example.in", mobile: "9800000000" },
    folios: [flexiCap, liquid, taxSaver, smallCap, index, shortDuration].map((story) =>
      story.finish(),
    ),
  };
}

/** One folio as it grows; its prices rise to what the data service says today. */
class FolioStory {
  private readonly transactions: SampleTransaction[] = [];

  constructor(
    private readonly scheme: SchemeRecord,
    private readonly until: string,
    private readonly holder: Pick<SampleFolio, "investorName" | "pan" | "folioNumber" | "nominees">,
  ) {}

  buy(wanted: string, description: string, amount: number): void {
    const date = workingDay(wanted);
    const duty = round(amount * 0.00005, 2);
    const paid = round(amount - duty, 2);
    const nav = this.priceOn(date);
    const units = round(paid / nav, 3);
    this.transactions.push(
      { kind: "trade", date, description, amount: paid, units, nav },
      { kind: "tax", date, description: "*** Stamp Duty ***", amount: duty },
    );
  }

  /** Sells a share of the units that were there on that day and answers the proceeds. */
  sell(wanted: string, description: string, share: number): number {
    const date = workingDay(wanted);
    const before = this.transactions.filter((each) => each.date <= date);
    const held = computeFolio({ ...this.finish(), transactions: before }).closingUnits;
    const nav = this.priceOn(date);
    const units = round(held * share, 3);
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
      opening: { units: 0, cost: 0 },
      nav: { date, value: this.priceOn(date) },
      transactions: this.transactions.toSorted((one, other) => one.date.localeCompare(other.date)),
    };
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
function isoDate(month: number, day: number): string {
  return new Date(Date.UTC(Math.floor(month / 12), month % 12, day)).toISOString().slice(0, 10);
}

function workingDay(date: string, step = 1): string {
  const day = new Date(`${date}T00:00:00Z`);
  while (day.getUTCDay() % 6 === 0) day.setUTCDate(day.getUTCDate() + step);
  return day.toISOString().slice(0, 10);
}
