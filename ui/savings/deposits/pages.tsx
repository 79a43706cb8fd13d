import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const depositPages: RouteObject[] = [
  { path: "/assets/deposits", element: <FuturePage title="Bank & Deposits" icon="banknote" /> },
];
