/*
 * Connects the path of the deposits page with its component, which a dynamic import loads.
 */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const DepositsPage = screen(async () => (await import("./deposit-page")).DepositsPage);

export const depositPages: RouteObject[] = [
  { path: "/assets/deposits", element: <DepositsPage /> },
];
