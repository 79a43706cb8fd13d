/** What the window asks about shares and demat accounts. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const demat: Feature = {
  requests: { demat: notBuiltYet },
};
