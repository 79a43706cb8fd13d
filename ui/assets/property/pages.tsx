/** Houses, flats and land. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const propertyPages: RouteObject[] = [
  { path: "/assets/real-estate", element: <FuturePage title="Real Estate" icon="map-pin-house" /> },
];
