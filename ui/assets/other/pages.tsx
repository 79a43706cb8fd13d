/** The overview of all smaller assets, and those that are of no kind of their own. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

export const otherAssetPages: RouteObject[] = [
  { path: "/assets/other", element: goTo("/assets/other/overview") },
  { path: "/assets/other/overview", element: <FuturePage title="Other Assets" icon="layers" /> },
  { path: "/assets/other/misc", element: <FuturePage title="Other Assets" icon="layers" /> },
];
