/** What the welcome tour of the net-worth page and the frame agree on: targets, steps and events. */
import { menuIndexForPath } from "./frame/menu";

/** Places in the tour's seven steps. */
export const NET_WORTH_WELCOME_TOUR_STEP = {
  WELCOME: 0,
  ASSETS: 3,
  FAMILY: 4,
  VAULT: 5,
  CLOSING: 6,
} as const;

export const TOUR_APP_SHELL_ID = "zelvanti-app-shell";
export const TOUR_TARGET_WELCOME = '[data-tour="welcome"]';
export const TOUR_TARGET_SYNC_STATUS = '[data-tour="sync-status"]';
export const TOUR_TARGET_NET_WORTH_VALUE = "#zelvanti-net-worth-hero";
export const TOUR_TARGET_NAV_MUTUAL_FUNDS = "#zelvanti-nav-mutual-funds";
export const TOUR_TARGET_NAV_FAMILY_ROW = "#zelvanti-nav-row-family";
export const TOUR_TARGET_NAV_VAULT_ROW = "#zelvanti-nav-row-vault";
/** The tour waits for this element. */
export const TOUR_START_READY_SELECTOR = TOUR_TARGET_WELCOME;
/** On the document's body while a step points at the sidebar. */
export const ZELVANTI_TOUR_SIDEBAR_CLASS = "zelvanti-tour-sidebar";

export const TOUR_WELCOME_TITLE = "Welcome to Zelvanti";
export const TOUR_CLOSING_TITLE = "You're all set";

export const TOUR_MENU_INDEX_ASSETS = menuIndexForPath("/assets");
export const TOUR_MENU_INDEX_VAULT = menuIndexForPath("/vault");

export const TOUR_EXPAND_SIDEBAR_EVENT = "zelvanti:tour-expand-sidebar";
export const TOUR_EXPAND_MENU_EVENT = "zelvanti:tour-expand-menu";

/** The first and the last step stand in the middle of the window, beside no target. */
export function isCenteredTourStepIndex(index: number): boolean {
  const { WELCOME, CLOSING } = NET_WORTH_WELCOME_TOUR_STEP;
  return index === WELCOME || index === CLOSING;
}

export function ensureSidebarExpandedForTour(): void {
  window.dispatchEvent(new CustomEvent(TOUR_EXPAND_SIDEBAR_EVENT));
}

/** Opens exactly these groups of the menu. */
export function ensureMenuExpandedForTour(menuIndices: number[]): void {
  window.dispatchEvent(new CustomEvent(TOUR_EXPAND_MENU_EVENT, { detail: { menuIndices } }));
}
