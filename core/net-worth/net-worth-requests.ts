/** What the household owns and owes, all in one. */
import { type Feature, notBuiltYet } from "../app/requests";

export const netWorth: Feature = {
  requests: { netWorth: notBuiltYet },
};
