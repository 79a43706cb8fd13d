import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

export const goldSilverPages: RouteObject[] = [
  { path: "/assets/other/gold-silver", element: <FuturePage title="Gold & Silver" icon="gem" /> },
  { path: "/assets/gold-silver", element: goTo("/assets/other/gold-silver") },
];
