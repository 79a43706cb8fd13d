/** Whether this page runs inside the application, and the way to its core if it does. */
import type { BRIDGE_NAME, DesktopBridge } from "../../../common/bridge/desktop-bridge";

/** Absent in an ordinary browser. */
export function desktopBridge(): DesktopBridge | undefined {
  return (globalThis as { [Name in typeof BRIDGE_NAME]?: DesktopBridge }).zelvanti;
}

export function isDesktopShell(): boolean {
  return Boolean(desktopBridge());
}

export function isAppDevelopment(): boolean {
  return desktopBridge()?.isDevelopment ?? false;
}
