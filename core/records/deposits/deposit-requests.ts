/** What the window asks about bank accounts and deposits. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const deposits: Feature = {
  requests: { deposits: notBuiltYet },
};
