import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

export const memberPages: RouteObject[] = [
  { path: "/family", element: <FuturePage title="Family" icon="users" /> },
  { path: "/family/members", element: goTo("/family") },
  { path: "/family/:profileId", element: <FuturePage title="Family Member" icon="user" /> },
];
