/** What the window asks about insurance policies. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const insurance: Feature = {
  requests: { insurance: notBuiltYet },
};
