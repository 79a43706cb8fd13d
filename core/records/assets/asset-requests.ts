/** What the window asks about property, gold and silver, vehicles and other assets. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const assets: Feature = {
  requests: { realEstate: notBuiltYet, otherAssets: notBuiltYet },
};
