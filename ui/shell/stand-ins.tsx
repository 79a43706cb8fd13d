/** Plain stand-ins for screens that aren't built yet; each takes what its successor will take. */
import type { Logout } from "./session";

export function SyncStatusIndicator(_: { isCompact: boolean }) {
  return null;
}

export function ReadOnlyPill(_: { isCompact: boolean; onLogout: Logout }) {
  return null;
}

export function UpdatePill() {
  return null;
}
