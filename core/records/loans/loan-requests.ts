/** What the window asks about loans. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const loans: Feature = {
  requests: { liabilities: notBuiltYet },
};
