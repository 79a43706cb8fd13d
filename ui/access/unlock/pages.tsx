/** The address of the login screen, which shows at any address. Whoever is signed in has no use for it. */
import type { RouteObject } from "react-router";
import { goTo } from "../../shell/page/routing";

export const unlockPages: RouteObject[] = [{ path: "/login", element: goTo("/") }];
