/** Messages to the people behind Zelvanti. */
import { type Feature, notBuiltYet } from "../app/requests";

export const support: Feature = {
  requests: { support: notBuiltYet },
};
