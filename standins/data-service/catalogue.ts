/** The schemes, shares and depository participants that the data service's double knows from the start. */

export interface SchemeRecord {
  isin: string;
  scheme_code: string;
  scheme_name: string;
  scheme_type: string;
  scheme_category: string;
  plan_type: string;
  plan_option: string;
  plan_sub_option: string;
  asset_class: string;
  fund_category: string;
  amc_name: string;
  nav: number;
  prev_nav?: number;
  /** The last working day unless one is named. */
  nav_date?: string;
  prev_nav_date?: string;
}

export interface StockRecord {
  isin: string;
  ticker_symbol: string;
  instrument_name: string;
  close_price: number;
  prev_close_price?: number;
  /** The last working day unless given. */
  price_date?: string;
}

type SchemeLine = [
  isin: string,
  amc: string,
  name: string,
  assetClass: string,
  category: string,
  nav: number,
  previous: number,
  /** "Direct" and "Growth" unless given. */
  plan?: string,
  option?: string,
];

const SCHEME_LINES: SchemeLine[] = [
  [
    "INF101B01012",
    "Banyan Mutual Fund",
    "Banyan Large Cap Fund",
    "Equity",
    "Large Cap",
    184.32,
    183.1,
  ],
  [
    "INF101B01020",
    "Banyan Mutual Fund",
    "Banyan Flexi Cap Fund",
    "Equity",
    "Flexi Cap",
    92.4518,
    92.9,
  ],
  [
    "INF101B01038",
    "Banyan Mutual Fund",
    "Banyan Liquid Fund",
    "Debt",
    "Liquid",
    4012.7781,
    4012.0112,
  ],
  [
    "INF202K01015",
    "Kaveri Mutual Fund",
    "Kaveri Small Cap Fund",
    "Equity",
    "Small Cap",
    61.207,
    60.418,
  ],
  ["INF202K01023", "Kaveri Mutual Fund", "Kaveri Tax Saver Fund", "Equity", "ELSS", 118.05, 117.61],
  [
    "INF202K01031",
    "Kaveri Mutual Fund",
    "Kaveri Balanced Advantage Fund",
    "Hybrid",
    "Balanced Advantage",
    45.9912,
    45.87,
  ],
  ["INF303S01018", "Sahyadri Mutual Fund", "Sahyadri Index Fund", "Equity", "Index", 233.4, 231.95],
  [
    "INF303S01026",
    "Sahyadri Mutual Fund",
    "Sahyadri Short Duration Fund",
    "Debt",
    "Short Duration",
    28.6144,
    28.6071,
  ],
  ["INF101B01046", "Banyan Mutual Fund", "Banyan Midcap Fund", "Equity", "Mid Cap", 97.13, 97.6],
  ["INF202K01049", "Kaveri Mutual Fund", "Kaveri Gold Fund", "Commodity", "Gold", 31.224, 31.02],
  [
    "INF404N01011",
    "Nilgiri Mutual Fund",
    "Nilgiri Focused Fund",
    "Equity",
    "Focused",
    142.86,
    141.9,
    "Regular",
  ],
  [
    "INF404N01029",
    "Nilgiri Mutual Fund",
    "Nilgiri Dividend Yield Fund",
    "Equity",
    "Dividend Yield",
    26.318,
    26.41,
    "Regular",
    "IDCW",
  ],
  ["INF404N01037", "Nilgiri Mutual Fund", "Nilgiri Gilt Fund", "Debt", "Gilt", 61.9034, 61.8821],
];

export const SCHEMES: SchemeRecord[] = SCHEME_LINES.map(
  ([isin, amc_name, name, asset_class, fund_category, nav, prev_nav, plan, option], index) => ({
    isin,
    scheme_code: String(140001 + index),
    scheme_name: `${name} - ${plan ?? "Direct"} Plan - ${option ?? "Growth"}`,
    scheme_type: "Open Ended",
    scheme_category: `${asset_class} Scheme - ${fund_category}`,
    plan_type: plan ?? "Direct",
    plan_option: option ?? "Growth",
    plan_sub_option: "",
    asset_class,
    fund_category,
    amc_name,
    nav,
    prev_nav,
  }),
);

/** A share, or a unit of a fund that is traded like one. Without a previous price it was listed today. */
export function share(isin: string, close: number, previous?: number, name = isin): StockRecord {
  const ticker_symbol = name
    .toUpperCase()
    .replace(/ (LIMITED|ETF|TRUST)$/, "")
    .replaceAll(" ", "");
  return {
    isin,
    ticker_symbol,
    instrument_name: name,
    close_price: close,
    prev_close_price: previous,
  };
}

export const STOCKS: StockRecord[] = [
  share("INE101A01019", 1412.55, 1398.2, "Godavari Steel Limited"),
  share("INE202B01017", 388.9, 391.45, "Nilgiri Tea Limited"),
  share("INE303C01015", 1720, 1705.3, "Sindhu Bank Limited"),
  share("INE404D01013", 9875.1, 9902, "Vindhya Cement Limited"),
  share("INE505E01011", 2644.35, 2610.8, "Malabar Infotech Limited"),
  share("INE606F01018", 742.6, 736.15, "Konkan Ports Limited"),
  share("INE707G01016", 3120.4, 3164.9, "Deccan Motors Limited"),
  share("INE808H01014", 156.75, 154.2, "Thar Solar Limited"),
  share("INE909J01012", 1089.3, 1089.3, "Chambal Fertilisers Limited"),
  share("INE110K01010", 4415, 4380.5, "Aravalli Pharma Limited"),
  share("INE211L01018", 612.2, 619.9, "Satpura Foods Limited"),
  share("INE312M01016", 88.45, 87.1, "Ganga Textiles Limited"),
  share("INE413N01014", 2230.9, 2198.75, "Kaveri Insurance Limited"),
  share("INE514P01011", 527.35, 531, "Bhima Power Limited"),
  share("INE615Q01018", 1875.6, 1862.4, "Narmada Engineering Limited"),
  share("INE716R01016", 341.15, 338.6, "Coromandel Paints Limited"),
  share("INE817S01014", 968.25, 975.8, "Periyar Hotels Limited"),
  share("INE918T01012", 214.9, 211.35, "Yamuna Logistics Limited"),
  share("INE119U01010", 1338, 1329.45, "Sahyadri Finance Limited"),
  share("INE220V01017", 46.3, undefined, "Teesta Energy Limited"),
  share("INE321W25015", 372.8, 371.95, "Brigade Road Offices Trust"),
  share("INF303S01AB4", 268.42, 266.9, "Sahyadri Index ETF"),
  share("INF202K01AG7", 78.64, 78.11, "Kaveri Gold ETF"),
  share("INE901A01016", 1510, 1500, "Tungabhadra Mills Limited"),
  share("INF902K01020", 260, undefined, "Nilgiri Nifty ETF"),
  share("IN0020200195", 9120, 9085.5, "Sovereign Gold Bond 2028"),
];

/** Names by depository-participant id. */
export const DEPOSITORY_PARTICIPANTS: Record<string, string> = {
  IN300001: "Sindhu Bank Limited",
  IN300002: "Kaveri Securities Private Limited",
};
