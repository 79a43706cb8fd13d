import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const vehiclePages: RouteObject[] = [
  { path: "/assets/other/vehicles", element: <FuturePage title="Vehicles" icon="car" /> },
];
