/** The entries of the sidebar, and the names under which usage events know their pages. */
import type { IconName } from "../icons";

export interface MenuItem {
  text: string;
  path: string;
  icon: IconName;
  subItems?: MenuItem[];
}

/** A top-level entry is known by its place in this list. */
export const menuItems: MenuItem[] = [
  { text: "Net Worth", path: "/networth", icon: "indian-rupee" },
  {
    text: "Assets",
    path: "/assets",
    icon: "trending-up",
    subItems: [
      { text: "Mutual Funds", path: "/assets/mutual-funds", icon: "pie-chart" },
      { text: "Stocks & ETFs", path: "/assets/stocks", icon: "bar-chart" },
      { text: "Retirement", path: "/assets/fixed-income", icon: "tent-tree" },
      { text: "Bank & Deposits", path: "/assets/deposits", icon: "banknote" },
      { text: "Real Estate", path: "/assets/real-estate", icon: "map-pin-house" },
      { text: "Other Assets", path: "/assets/other/overview", icon: "layers" },
    ],
  },
  { text: "Liabilities", path: "/liabilities", icon: "hand-coins" },
  { text: "Insurance", path: "/insurance", icon: "security-check" },
  { text: "Family", path: "/family", icon: "users" },
  {
    text: "Vault",
    path: "/vault",
    icon: "vault",
    subItems: [
      { text: "Notes", path: "/vault/notes", icon: "file-text" },
      { text: "Documents", path: "/vault/documents", icon: "folder-open" },
      { text: "Passwords", path: "/vault/passwords", icon: "key" },
    ],
  },
];

/** The place of the top-level entry that a page belongs to, or -1. Pages below a group have entries there. */
export function menuIndexForPath(path: string): number {
  return menuItems.findIndex(
    (item) => item.path === path || (!item.subItems && isAtOrBelow(path, item.path)),
  );
}

/** The profile and settings pages belong to the account button, not to the menu. */
export function isAccountPath(path: string): boolean {
  return path === "/profile" || isAtOrBelow(path, "/settings");
}

export function isAtOrBelow(path: string, parent: string): boolean {
  return path === parent || path.startsWith(`${parent}/`);
}

/** Whether a sub-entry stands for the page at this path. */
export function isSubItemCurrent(item: MenuItem, path: string): boolean {
  // "Other Assets" opens its overview, which has sisters rather than pages below it.
  if (item.path === "/assets/other/overview" && path.startsWith("/assets/other/")) return true;
  return isAtOrBelow(path, item.path);
}

const PATH_TO_DESTINATION: Record<string, string> = {
  "/networth": "net_worth",
  "/liabilities": "liabilities",
  "/insurance": "insurance",
  "/family": "family",
  "/assets/mutual-funds": "mutual_funds",
  "/assets/stocks": "stocks",
  "/assets/fixed-income": "retirement",
  "/assets/deposits": "deposits",
  "/assets/real-estate": "real_estate",
  "/assets/other/overview": "other_assets",
  "/vault/notes": "notes",
  "/vault/documents": "documents",
  "/vault/passwords": "passwords",
  "/profile": "profile",
  "/settings": "settings",
};

export function getSidebarNavDestination(path: string): string {
  const [page = ""] = path.split("?");
  const named = PATH_TO_DESTINATION[page];
  return named ?? (page.replace(/^\//, "").replaceAll("/", "_") || "unknown");
}
