/** What the window asks about notes. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const notes: Feature = {
  requests: { notes: notBuiltYet },
};
