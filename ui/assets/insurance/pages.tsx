/*
 * Gives insurance its single route, whose page is fetched by a dynamic import.
 */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const InsurancePage = screen(async () => (await import("./insurance-page")).InsurancePage);

export const insurancePages: RouteObject[] = [{ path: "/insurance", element: <InsurancePage /> }];
