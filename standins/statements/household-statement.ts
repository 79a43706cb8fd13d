/**
 * What the stand-in household has invested in sixteen years: thousands of instalments, and among them
 * whatever happens to folios in such a time.
 */
import { FolioStory, isoDate } from "./folio-story";
import type { SampleStatement } from "./statement";

const YEARS = 16;

const PEOPLE = {
  asha: { investorName: "ASHA RAO", pan: "ABCPR1234F", nominees: ["VIKRAM RAO", "", ""] },
  vikram: { investorName: "VIKRAM RAO", pan: "BCDPR2345G", nominees: ["ASHA RAO", "", ""] },
  meera: { investorName: "MEERA RAO", pan: "CDEPR3456H", nominees: ["ASHA RAO", "", ""] },
  /** Too young for a PAN of his own. */
  kabir: { investorName: "KABIR RAO", pan: "", nominees: null },
  savitri: { investorName: "SAVITRI RAO", pan: "EFGPR5678K", nominees: ["", "", ""] },
};

type Instalments = [
  holder: keyof typeof PEOPLE,
  isin: string,
  folioNumber: string,
  sinceYear: number,
  dayOfMonth: number,
  amount: number,
];

/** The first ones were there before the statement begins. */
const MONTHLY: Instalments[] = [
  ["vikram", "INF303S01018", "7781204417", 0, 15, 8_000],
  ["asha", "INF101B01020", "91020334/51", 0, 5, 10_000],
  ["asha", "INF101B01012", "91020334/58", 1, 7, 5_000],
  ["asha", "INF101B01046", "91020334/72", 4, 12, 7_500],
  ["asha", "INF202K01023", "4456712/08", 2, 20, 3_000],
  ["vikram", "INF202K01015", "4460915/22", 3, 10, 10_000],
  ["vikram", "INF202K01031", "4460915/31", 5, 3, 6_000],
  ["vikram", "INF202K01049", "4460915/47", 6, 18, 2_000],
  ["vikram", "INF404N01011", "60021877/3", 0, 25, 4_000],
  ["meera", "INF101B01020", "91733810/04", 14, 9, 1_000],
  ["kabir", "INF303S01018", "7781350988", 9, 11, 2_500],
  ["savitri", "INF404N01037", "60023340/1", 0, 4, 3_000],
  ["savitri", "INF404N01029", "60023340/9", 0, 6, 2_000],
];

/** Ends with the last full month before `today`. */
export function householdStatement(today: Date): SampleStatement {
  const end = today.getUTCFullYear() * 12 + today.getUTCMonth();
  const start = end - YEARS * 12;
  const to = isoDate(end, 0);

  const stories = MONTHLY.map(([holder, isin, folioNumber, sinceYear, day, amount], index) => {
    const opening = index === 0 ? { units: 1850.25, cost: 42_000 } : undefined;
    const story = new FolioStory(isin, to, { ...PEOPLE[holder], folioNumber }, opening);
    for (let month = start + sinceYear * 12; month < end; month++) {
      story.buy(isoDate(month, day), "Purchase - SIP", amount);
      if ((month + index) % 71 === 0) story.bounce();
    }
    return story;
  });
  const [index, flexiCap, largeCap] = stories as [FolioStory, FolioStory, FolioStory];
  const dividends = stories.at(-1)!;

  index.sell(isoDate(end - 40, 22), "Redemption", 0.3);
  largeCap.sell(isoDate(end - 9, 14), "Redemption", 0.5);
  for (let year = 1; year < YEARS; year++)
    dividends.dividend(isoDate(start + year * 12, 18), 0.4, year < 4);

  const liquid = new FolioStory("INF101B01038", to, { ...PEOPLE.asha, folioNumber: "91020334/67" });
  liquid.buy(isoDate(end - 30, 8), "Purchase", 600_000);
  const switched = liquid.sell(isoDate(end - 14, 12), "Switch Out - To Banyan Flexi Cap", 0.4);
  flexiCap.buy(isoDate(end - 14, 13), "Switch In - From Banyan Liquid", switched);

  const closed = new FolioStory("INF303S01026", to, {
    ...PEOPLE.meera,
    folioNumber: "7781350926",
  });
  closed.buy(isoDate(end - 50, 20), "Purchase", 150_000);
  closed.sell(isoDate(end - 26, 20), "Redemption", 1);

  return {
    period: { from: isoDate(start, 1), to },
    investor: { name: "ASHA RAO", email: "asha.rao@example.in", mobile: "9800000000" },
    folios: [...stories, liquid, closed].map((story) => story.finish()),
  };
}
