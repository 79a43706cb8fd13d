/** EPF, PPF and NPS. Some of their addresses are older than the section, and people keep links. */
import type { RouteObject } from "react-router";
import { goTo, screen } from "../../shell/page/routing";

const FixedIncomeLayout = screen(async () => (await import("./section")).FixedIncomeLayout);
const FixedIncomeOverview = screen(async () => (await import("./overview")).FixedIncomeOverview);
const EPFPage = screen(async () => (await import("./epf/epf-page")).EPFPage);
const PPFPage = screen(async () => (await import("./ppf-page")).PPFPage);
const NPSPage = screen(async () => (await import("./nps-page")).NPSPage);

export const retirementPages: RouteObject[] = [
  {
    path: "/assets/fixed-income",
    element: <FixedIncomeLayout />,
    children: [
      { index: true, element: <FixedIncomeOverview /> },
      { path: "overview", element: <FixedIncomeOverview /> },
      { path: "epf", element: <EPFPage /> },
      { path: "ppf", element: <PPFPage /> },
      { path: "nps", element: <NPSPage /> },
      { path: "fd", element: goTo("/assets/fixed-income/overview") },
    ],
  },
  { path: "/assets/epf", element: goTo("/assets/fixed-income/epf") },
  { path: "/assets/pf", element: goTo("/assets/fixed-income/ppf") },
  { path: "/assets/nps", element: goTo("/assets/fixed-income/nps") },
];
