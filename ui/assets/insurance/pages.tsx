import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const insurancePages: RouteObject[] = [
  { path: "/insurance", element: <FuturePage title="Insurance" icon="security-check" /> },
];
