/** What the window asks about provident fund and pension accounts. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const retirement: Feature = {
  requests: { epf: notBuiltYet, ppf: notBuiltYet, nps: notBuiltYet },
};
