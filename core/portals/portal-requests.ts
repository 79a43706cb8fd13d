/** Opens the windows on the portals' sites. */
import { type Feature, notBuiltYet } from "../app/requests";

export const portals: Feature = {
  requests: { portal: notBuiltYet },
};
