/**
 * What the lines of a consolidated statement look like, one entry for each fact. A statement comes
 * from outside, so every pattern takes time in proportion to the line, however odd the line is:
 * figures have a limited length, and whatever needs a search inside a search is done in two steps.
 */

const DATE = String.raw`\d{2}-[a-z]{3}-\d{4}`;
const NUMBER = String.raw`\d[\d,]{0,30}\.\d*`;
const TWO_PLACES = String.raw`\d[\d,]{0,30}\.\d{2}`;

/** Answers what the pattern captures at its first match, or null. */
export type Reader<Fact> = (text: string) => Fact | null;

const capture =
  (pattern: RegExp): Reader<string> =>
  (text) =>
    pattern.exec(text)?.[1]?.trim() ?? null;

const captureDated =
  (pattern: RegExp): Reader<{ date: string; value: string }> =>
  (text) => {
    const [, date, value] = pattern.exec(text) ?? [];
    return date && value ? { date, value } : null;
  };

/** The first number behind the label, with at least one character between them. */
const numberAfter =
  (label: RegExp): Reader<string> =>
  (text) =>
    firstNumber(restAfter(label, text)?.slice(1) ?? "");

const firstNumber = capture(new RegExp(`(${NUMBER})`));

function restAfter(label: RegExp, text: string): string | null {
  const match = label.exec(text);
  return match && text.slice(match.index + match[0].length);
}

export const SECTION_HEADER = /PORTFOLIO\s*SUMMARY/i;

export const statementMetaPatterns = {
  STATEMENT_PERIOD: new RegExp(
    String.raw`Consolidated\s*Account\s*Statement\s*(?<from>${DATE})\s*To\s*(?<to>${DATE})`,
    "i",
  ),
  /** The introduction beside the address can stand right behind it. */
  EMAIL: (text: string) =>
    EMAIL(text.replace(/This\s*Consolidated\s*Account\s*Statement/gi, "\n$&")),
  /** India's own numbers go without the country's. */
  MOBILE: capture(/Mobile\s*:\s*(?:\+91(?=\d{10}))?(\d+)/i),
};
const EMAIL = capture(/Email\s*ID\s*:\s*([a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,})/i);

/** The foot of a page and the head of the next one, which may stand between any two lines. */
export const PAGE_BREAK = new RegExp(
  [
    String.raw`^Page\s*\d+\s*of\s*\d`,
    "^CAMSCASWS-",
    String.raw`^Consolidated\s*Account\s*Statement$`,
    String.raw`^${DATE}\s*To\s*${DATE}$`,
    String.raw`^Date\s*Transaction\s*Amount`,
    String.raw`^\(INR\)\s*\(INR\)\s*Balance$`,
  ].join("|"),
  "i",
);

export const portfolioSummaryPatterns = {
  /** A fund house with its cost and its market value. */
  ROW: (line: string) => {
    const [, mutualFund, cost, market] = SUMMARY_ROW.exec(line) ?? [];
    if (!mutualFund || !FUND_NAME.test(mutualFund) || !SUMMARY_SUFFIX.test(mutualFund)) return null;
    return { mutualFund: mutualFund.trim(), cost: cost!, market: market! };
  },
  TOTAL_ROW: new RegExp(String.raw`^Total\s*(${TWO_PLACES})\s*(${TWO_PLACES})$`, "i"),
};
const SUMMARY_ROW = new RegExp(
  String.raw`^(.*[a-z])\s*(?:\([^()]*\)\s*)?(${TWO_PLACES})\s*(${TWO_PLACES})$`,
  "i",
);
const SUMMARY_SUFFIX = /\S\s+(Mutual\s*Fund|Fund\s*House|MF)$|SIF$/i;
const FUND_NAME = /^[a-z0-9\s.&()/-]+$/i;

export const folioPatterns = {
  /** The fund house's name, when the line is nothing but one, or one with a remark in brackets. */
  MUTUAL_FUND_HEADER: (line: string) => {
    const text = line
      .trim()
      .replace(/\([^()]*\)$/, "")
      .trim();
    const suffix = /(Mutual\s*Fund|Fund\s*House|MF|SIF)$/i.exec(text);
    if (!suffix || !FUND_NAME.test(text)) return null;
    if (/^SIF$/i.test(suffix[0])) return text;
    const name = text.slice(0, suffix.index).trim();
    return name ? `${name} ${suffix[0]}` : null;
  },
  FOLIO_NUMBER: capture(/Folio\s*No\s*:([\s/-]*\d[\d\s/-]*)/i),
  PAN: capture(/PAN:\s*([a-z]{5}\d{4}[a-z])/i),
  /** Not the letters of a PAN: "PAN: OKAPR1234F PAN: NOT OK" is not OK. */
  PAN_STATUS: capture(/PAN:\s*(?![a-z]{5}\d{4})(OK|NOT\s*OK)/i),
  KYC_STATUS: capture(/KYC:\s*(OK|NOT\s*OK)/i),
  REGISTRAR_LABEL: /Registrar\s*:/i,
  REGISTRAR: capture(/Registrar\s*:\s*([a-z0-9]+)/i),
  ADVISOR: capture(/Advisor\s*:\s*([a-z0-9]+)/i),
  /** With the character that ends the code, which may stand on the next line. */
  ADVISOR_WITH_END: /Advisor\s*:\s*[a-z0-9]+[^a-z0-9]/i,
  /** Between the scheme's code with its hyphen and the ISIN. */
  SCHEME_NAME: (text: string) => {
    const name = restAfter(/[a-z0-9]-/i, text) ?? "";
    const end = name.slice(1).search(/-\s*ISIN:/i);
    return end < 0 ? null : name.slice(0, end + 1).trim();
  },
  /**
   * What nobody collected lies in schemes without an ISIN, like "L851F-Alpha MF - Unclaimed IDCW": there
   * the registrar's code stands for it. One that can't be read makes no such scheme.
   */
  UNLISTED_SCHEME: (text: string) => {
    const [, isin, name] = /^([a-z0-9]+)-(.*?)\(Advisor\s*:/i.exec(text) ?? [];
    if (!isin || !name || /\bISIN\b|IN[a-z0-9]{9}\d/i.test(name)) return null;
    return { isin, schemeName: name.trim() };
  },
  /** Always twelve characters; fewer are a piece of one, and would mix up schemes. */
  ISIN: capture(/ISIN:\s*([a-z0-9]{12})/i),
  NOMINEE: /Nominee \d+:\s*./i,
  /** Stands before each name; a split at it gives the numbers and the names in turn. */
  NOMINEE_EXTRACT: /Nominee\s*(\d+)\s*:/i,
  OPENING_BALANCE: numberAfter(/Opening\s*Unit\s*Balance/i),
  CLOSING_BALANCE: numberAfter(/Closing\s*Unit\s*Balance/i),
  /** Not "The Closing Unit Balance includes 10.000 units under lien", as a note says. */
  CLOSING_LINE: /Closing\s*Unit\s*Balance\W*\d/i,
  TOTAL_COST_VALUE: numberAfter(/Total\s*Cost\s*Value/i),
  NAV: captureDated(new RegExp(String.raw`NAV\s*on\s*(${DATE})\s*:\s*INR\s*(${NUMBER})`, "i")),
  TOTAL_MARKET_VALUE: (text: string) => {
    const label = MARKET_VALUE_LABEL.exec(text);
    if (!label) return null;
    const value = AMOUNT_IN_RUPEES(text.slice(label.index + label[0].length + 1));
    return value ? { date: label[1]!, value } : null;
  },
};
const MARKET_VALUE_LABEL = new RegExp(String.raw`Market\s*Value\s*on\s*(${DATE})`, "i");
const AMOUNT_IN_RUPEES = capture(new RegExp(String.raw`INR\s*(${NUMBER})`, "i"));
