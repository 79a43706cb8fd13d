/** New versions of the application. */
import { type Feature, notBuiltYet } from "../app/requests";

export const updates: Feature = {
  requests: { update: notBuiltYet },
};
