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

const STOCK_LINES: [isin: string, ticker: string, name: string, close: number, previous: number][] =
  [
    ["INE101A01019", "GODASTEEL", "Godavari Steel Limited", 1412.55, 1398.2],
    ["INE202B01017", "NILGIRITEA", "Nilgiri Tea Estates Limited", 388.9, 391.45],
    ["INE303C01015", "SINDHUBANK", "Sindhu Bank Limited", 1720, 1705.3],
    ["INE404D01013", "VINDHYACEM", "Vindhya Cement Limited", 9875.1, 9902],
    ["INE505E01011", "MALABARIT", "Malabar Infotech Limited", 2644.35, 2610.8],
  ];

export const STOCKS: StockRecord[] = STOCK_LINES.map(
  ([isin, ticker_symbol, instrument_name, close_price, prev_close_price]) => ({
    isin,
    ticker_symbol,
    instrument_name,
    close_price,
    prev_close_price,
  }),
);

/** Names by depository-participant id. */
export const DEPOSITORY_PARTICIPANTS: Record<string, string> = {
  IN300001: "Sindhu Bank Limited",
  IN300002: "Kaveri Securities Private Limited",
};
