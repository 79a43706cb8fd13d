/** Sends usage events on their way. Nobody waits for them, and outside the application none are sent. */
import { desktopBridge } from "./bridge/desktop-shell";
import { getSidebarNavDestination } from "./frame/menu";

export function track(event: string, properties?: Record<string, unknown>): void {
  desktopBridge()?.api.analytics?.track?.(event, properties);
}

/** What becomes of household records. The name is that of their kind; its properties never tell whose it is. */
export interface RecordEvent {
  name: string;
  properties: Record<string, string>;
}

export function trackRecord({ name, properties }: RecordEvent, outcome: string): void {
  track(`${name}_${outcome}`, properties);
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
