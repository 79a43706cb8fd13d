/*
 * Ties the mutual fund paths to what they show, with the funds page behind a dynamic import so
 * that its code can load apart from the rest.
 */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const MutualFundsPageV2 = screen(async () => (await import("./funds-page")).MutualFundsPageV2);

export const fundPages: RouteObject[] = [
  { path: "/assets/mutual-funds", element: <MutualFundsPageV2 /> },
  {
    path: "/assets/mutual-funds/:amcId/schemes/:isin/folios/:folioNumber",
    element: "Folio Details Page",
  },
];
