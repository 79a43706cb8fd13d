/** What the welcome tour and the frame agree on: what it points at there, and what it asks of the sidebar. */
import { menuIndexForPath } from "./frame/menu";

export const TOUR_APP_SHELL_ID = "zelvanti-app-shell";
export const TOUR_TARGET_SYNC_STATUS = '[data-tour="sync-status"]';
export const TOUR_TARGET_NET_WORTH_VALUE = "#zelvanti-net-worth-hero";
export const TOUR_TARGET_NAV_MUTUAL_FUNDS = "#zelvanti-nav-mutual-funds";
export const TOUR_TARGET_NAV_FAMILY_ROW = "#zelvanti-nav-row-family";
export const TOUR_TARGET_NAV_VAULT_ROW = "#zelvanti-nav-row-vault";

export const TOUR_MENU_INDEX_ASSETS = menuIndexForPath("/assets");
export const TOUR_MENU_INDEX_VAULT = menuIndexForPath("/vault");

export const TOUR_EXPAND_SIDEBAR_EVENT = "zelvanti:tour-expand-sidebar";
export const TOUR_EXPAND_MENU_EVENT = "zelvanti:tour-expand-menu";
export const TOUR_LEAVE_SIDEBAR_EVENT = "zelvanti:tour-leave-sidebar";

/** However narrow the window is, it stays open until the tour leaves it. */
export function ensureSidebarExpandedForTour(): void {
  window.dispatchEvent(new CustomEvent(TOUR_EXPAND_SIDEBAR_EVENT));
}

/** Opens exactly these groups of the menu. */
export function ensureMenuExpandedForTour(menuIndices: number[]): void {
  window.dispatchEvent(new CustomEvent(TOUR_EXPAND_MENU_EVENT, { detail: { menuIndices } }));
}

export function leaveSidebarAfterTour(): void {
  window.dispatchEvent(new CustomEvent(TOUR_LEAVE_SIDEBAR_EVENT));
}
