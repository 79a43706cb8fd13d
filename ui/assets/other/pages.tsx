/** The overview of all smaller assets, and those that are of no kind of their own. */
import type { RouteObject } from "react-router";
import { goTo, screen } from "../../shell/page/routing";

/** One for the pages of all smaller assets, so that its tabs stay while people go from one to the next. */
export const OtherAssetsLayout = screen(
  async () => (await import("./other-assets-layout")).OtherAssetsLayout,
);
const OtherAssetsOverview = screen(
  async () => (await import("./other-assets-overview")).OtherAssetsOverview,
);
const MiscAssetsPage = screen(async () => (await import("./misc-page")).MiscAssetsPage);

export const otherAssetPages: RouteObject[] = [
  { path: "/assets/other", element: goTo("/assets/other/overview") },
  {
    element: <OtherAssetsLayout />,
    children: [
      { path: "/assets/other/overview", element: <OtherAssetsOverview /> },
      { path: "/assets/other/misc", element: <MiscAssetsPage /> },
    ],
  },
];
