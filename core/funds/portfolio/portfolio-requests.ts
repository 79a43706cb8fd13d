/** What the window asks about mutual funds. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const fundPortfolio: Feature = {
  requests: { mutualFunds: notBuiltYet },
};
