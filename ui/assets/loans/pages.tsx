/** What the household owes. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const loanPages: RouteObject[] = [
  { path: "/liabilities", element: <FuturePage title="Liabilities" icon="hand-coins" /> },
];
