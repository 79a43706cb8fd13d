/** Answer of a refresh of the stock prices. */
export interface EquityPriceUpdateResult {
  success: boolean;
  inserted: number;
  updated: number;
  errored: number;
  notFound: number;
  message: string;
}
