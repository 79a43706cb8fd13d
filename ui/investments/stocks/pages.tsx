import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const stockPages: RouteObject[] = [
  { path: "/assets/stocks", element: <FuturePage title="Stocks & ETFs" icon="bar-chart" /> },
];
