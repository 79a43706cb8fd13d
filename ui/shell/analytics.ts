/** Sends usage events on their way. Nobody waits for them, and outside the application none are sent. */
import { desktopBridge } from "./bridge/desktop-shell";
import { getSidebarNavDestination } from "./frame/menu";

export function track(event: string, properties?: Record<string, unknown>): void {
  desktopBridge()?.api.analytics?.track?.(event, properties);
}

export function trackSidebarNavClicked(
  path: string,
  source: "sidebar" | "popover" | "profile_menu",
): void {
  track("sidebar_nav_clicked", { destination: getSidebarNavDestination(path), source });
}

export function trackProfilePageViewed(): void {
  track("profile_page_viewed");
}
