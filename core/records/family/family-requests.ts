/** What the window asks about the family's members. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const family: Feature = {
  requests: { family: notBuiltYet },
};
