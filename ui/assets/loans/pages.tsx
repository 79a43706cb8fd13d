/** What the household owes. */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

/**
 * The page's module is imported only when the callback given to `screen` runs, and the route below
 * mounts the result at `/liabilities`.
 */
const LiabilitiesPage = screen(async () => (await import("./loan-page")).LiabilitiesPage);

export const loanPages: RouteObject[] = [{ path: "/liabilities", element: <LiabilitiesPage /> }];
