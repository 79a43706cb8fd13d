/*
 * Puts the page of vehicles, imported on demand, inside the same layout component that the other
 * smaller assets use.
 */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";
import { OtherAssetsLayout } from "../other/pages";

const VehiclesPage = screen(async () => (await import("./vehicle-page")).VehiclesPage);

export const vehiclePages: RouteObject[] = [
  {
    element: <OtherAssetsLayout />,
    children: [{ path: "/assets/other/vehicles", element: <VehiclesPage /> }],
  },
];
