/** What the window asks about saved logins. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const credentials: Feature = {
  requests: { credentials: notBuiltYet },
};
