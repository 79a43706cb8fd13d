/*
 * Routes the page of gold and silver, fetched by a dynamic import, within the layout of other
 * assets, and leads the shorter path there.
 */
import type { RouteObject } from "react-router";
import { goTo, screen } from "../../shell/page/routing";
import { OtherAssetsLayout } from "../other/pages";

const GoldSilverPage = screen(async () => (await import("./gold-silver-page")).GoldSilverPage);

export const goldSilverPages: RouteObject[] = [
  {
    element: <OtherAssetsLayout />,
    children: [{ path: "/assets/other/gold-silver", element: <GoldSilverPage /> }],
  },
  { path: "/assets/gold-silver", element: goTo("/assets/other/gold-silver") },
];
