/** Houses, flats and land. */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

/**
 * The import sits inside a function, so nothing here loads the page until that function runs.
 */
const RealEstatePage = screen(async () => (await import("./property-page")).RealEstatePage);

export const propertyPages: RouteObject[] = [
  { path: "/assets/real-estate", element: <RealEstatePage /> },
];
