/** EPF, PPF and NPS. Some of their addresses are older than the section, and people keep links. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

const overview = <FuturePage title="Retirement" icon="tent-tree" />;

export const retirementPages: RouteObject[] = [
  { path: "/assets/fixed-income", element: overview },
  { path: "/assets/fixed-income/overview", element: overview },
  { path: "/assets/fixed-income/epf", element: <FuturePage title="EPF" icon="tent-tree" /> },
  { path: "/assets/fixed-income/ppf", element: <FuturePage title="PPF" icon="tent-tree" /> },
  { path: "/assets/fixed-income/nps", element: <FuturePage title="NPS" icon="tent-tree" /> },
  { path: "/assets/fixed-income/fd", element: goTo("/assets/fixed-income/overview") },
  { path: "/assets/epf", element: goTo("/assets/fixed-income/epf") },
  { path: "/assets/pf", element: goTo("/assets/fixed-income/ppf") },
  { path: "/assets/nps", element: goTo("/assets/fixed-income/nps") },
];
