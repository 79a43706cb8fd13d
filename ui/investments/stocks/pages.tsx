/*
 * Registers the stocks page under its path and imports its code only on demand.
 */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const StocksPage = screen(async () => (await import("./stocks-page")).StocksPage);

export const stockPages: RouteObject[] = [{ path: "/assets/stocks", element: <StocksPage /> }];
