/**
 * The statement of a made-up family, for demonstrations: three years of monthly savings, a tax
 * saver every winter, one switch and one redemption, in schemes that the data service's double knows.
 * The stand-in household has the same people and none of these folios, so it can import them as well.
 */
import { FolioStory, isoDate } from "./folio-story";
import type { SampleStatement } from "./statement";

const ASHA = { investorName: "ASHA RAO", pan: "ABCPR1234F" };
const VIKRAM = { investorName: "VIKRAM RAO", pan: "BCDPR2345G" };
const MEERA = { investorName: "MEERA RAO", pan: "CDEPR3456H" };

/** Ends with the last full month before `today`. */
export function familyStatement(today: Date): SampleStatement {
  const lastMonth = today.getUTCFullYear() * 12 + today.getUTCMonth() - 1;
  const firstMonth = lastMonth - 35;
  const to = isoDate(lastMonth + 1, 0);
  const open = (isin: string, owner: typeof ASHA, folioNumber: string, nominee: string) =>
    new FolioStory(isin, to, { ...owner, folioNumber, nominees: [nominee, "", ""] });

  const flexiCap = open("INF101B01020", ASHA, "91020411/51", "VIKRAM RAO");
  const liquid = open("INF101B01038", ASHA, "91020411/67", "VIKRAM RAO");
  const taxSaver = open("INF202K01023", ASHA, "4456793/08", "VIKRAM RAO");
  const smallCap = open("INF202K01015", VIKRAM, "4460986/22", "ASHA RAO");
  const index = open("INF303S01018", VIKRAM, "7781204562", "ASHA RAO");
  const shortDuration = open("INF303S01026", MEERA, "7781351071", "ASHA RAO");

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
