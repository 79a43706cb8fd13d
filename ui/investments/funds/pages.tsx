import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const fundPages: RouteObject[] = [
  { path: "/assets/mutual-funds", element: <FuturePage title="Mutual Funds" icon="pie-chart" /> },
  {
    path: "/assets/mutual-funds/:amcId/schemes/:isin/folios/:folioNumber",
    element: "Folio Details Page",
  },
];
