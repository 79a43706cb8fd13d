/** Every page of a signed-in user and the address it has; other addresses show an empty frame. */
import { Navigate, type RouteObject, useParams } from "react-router";
import type { IconName } from "./icons";
import { AssetsOverviewPage } from "./page/assets-overview-page";
import { FuturePage } from "./page/future-page";
import { SettingsPage } from "./screens";

/**
 * Called as a plain function while the module loads, not rendered as a component. So each element
 * in the table is made once and reused whenever its route shows.
 */
const page = (title: string, icon: IconName) => <FuturePage title={title} icon={icon} />;

/** Replaces the address, so that "back" doesn't lead here again. */
const goTo = (path: string) => <Navigate to={path} replace />;

/**
 * Shared by "/" and "/networth", which both show it without a redirect, so the address stays as it
 * was entered.
 */
const netWorth = page("Net Worth", "indian-rupee");
const retirement = page("Retirement", "tent-tree");

/**
 * The router ranks matches by how specific they are, not by their order here: "/family/members"
 * wins over "/family/:profileId" although both fit. Each redirect leads straight to an entry that
 * shows a page, never to a second redirect; keep it so when moving a path, and change the targets
 * that name it. The analytics address, for one, relies on the "overview" row of the mapped list.
 * The empty defaults in that mapping are for the type checker, as every row has both a name and a
 * title.
 */
export const routes: RouteObject[] = [
  { path: "/login", element: goTo("/") },
  { path: "/", element: netWorth },
  { path: "/networth", element: netWorth },
  { path: "/profile", element: page("Profile", "user") },
  { path: "/settings", element: <SettingsPage /> },

  { path: "/assets", element: <AssetsOverviewPage /> },
  { path: "/assets/mutual-funds", element: page("Mutual Funds", "pie-chart") },
  {
    path: "/assets/mutual-funds/analytics",
    element: goTo("/assets/mutual-funds/analytics/overview"),
  },
  ...[
    ["overview", "Overview"],
    ["recent-transactions", "Recent Transactions"],
    ["investment-history", "Investment History"],
    ["realized-gains", "Realized Gains"],
    ["tax-report", "Tax Report"],
  ].map(([name = "", title = ""]) => ({
    path: `/assets/mutual-funds/analytics/${name}`,
    element: page(title, "analytics"),
  })),
  {
    path: "/assets/mutual-funds/:amcId/schemes/:isin/folios/:folioNumber",
    element: "Folio Details Page",
  },
  { path: "/assets/stocks", element: page("Stocks & ETFs", "bar-chart") },

  { path: "/assets/fixed-income", element: retirement },
  { path: "/assets/fixed-income/overview", element: retirement },
  { path: "/assets/fixed-income/epf", element: page("EPF", "tent-tree") },
  { path: "/assets/fixed-income/ppf", element: page("PPF", "tent-tree") },
  { path: "/assets/fixed-income/nps", element: page("NPS", "tent-tree") },
  { path: "/assets/fixed-income/fd", element: goTo("/assets/fixed-income/overview") },
  { path: "/assets/epf", element: goTo("/assets/fixed-income/epf") },
  { path: "/assets/pf", element: goTo("/assets/fixed-income/ppf") },
  { path: "/assets/nps", element: goTo("/assets/fixed-income/nps") },
  { path: "/assets/deposits", element: page("Bank & Deposits", "banknote") },

  { path: "/assets/real-estate", element: page("Real Estate", "map-pin-house") },
  { path: "/assets/other", element: goTo("/assets/other/overview") },
  { path: "/assets/other/overview", element: page("Other Assets", "layers") },
  { path: "/assets/other/gold-silver", element: page("Gold & Silver", "gem") },
  { path: "/assets/other/vehicles", element: page("Vehicles", "car") },
  { path: "/assets/other/misc", element: page("Other Assets", "layers") },
  { path: "/assets/gold-silver", element: goTo("/assets/other/gold-silver") },

  { path: "/liabilities", element: page("Liabilities", "hand-coins") },
  { path: "/insurance", element: page("Insurance", "security-check") },

  { path: "/family", element: page("Family", "users") },
  { path: "/family/members", element: goTo("/family") },
  { path: "/family/:profileId", element: page("Family Member", "user") },

  { path: "/vault", element: goTo("/vault/notes") },
  { path: "/vault/notes", element: page("Notes", "file-text") },
  { path: "/vault/notes/:noteId", element: page("Note", "file-text") },
  { path: "/vault/documents", element: page("Documents", "folder-open") },
  { path: "/vault/documents/:folderId", element: page("Documents", "folder-open") },
  { path: "/vault/passwords", element: page("Passwords", "key") },
  { path: "/vault/passwords/:credentialId", element: page("Password", "key") },
  { path: "/passwords", element: goTo("/vault/passwords") },
  { path: "/passwords/:credentialId", element: <LegacyPasswordDetailRedirect /> },
];

/** Passwords had an address of their own once, and people keep links. */
function LegacyPasswordDetailRedirect() {
  // The id is known only once the route has matched, and a hook needs a component to run in, so
  // this can't be a plain goTo entry in the table.
  const { credentialId = "" } = useParams();
  // The router hands the id over decoded, so it is encoded again: an id "a/b" becomes "a%2Fb" and
  // stays one segment, where a bare slash would make two and miss the ":credentialId" route.
  // Encoding leaves no slash in the id, so the replace only acts when the id is empty:
  // "/vault/passwords/" then becomes "/vault/passwords", the address of the list.
  return goTo(`/vault/passwords/${encodeURIComponent(credentialId)}`.replace(/\/$/, ""));
}
