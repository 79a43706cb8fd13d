/** The open portal windows: at most one for each portal. */
import type { PortalProvider } from "../../../common/records/portals";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import type { AppWindow } from "../../platform/platform";
import type { PortalPrefill } from "../providers/provider";
import { getPortalProvider } from "../providers/providers";
import { PortalVisit } from "./portal-visit";

const visits = new Map<PortalProvider, PortalVisit>();
const mainWindows = new WeakSet<AppWindow>();

/** One that is open already comes to the front, as it is. */
export async function openPortal(
  provider: PortalProvider,
  prefill: PortalPrefill | null,
): Promise<{ success: true }> {
  const config = getPortalProvider(provider);
  const present = visits.get(provider);
  if (present) {
    if (await present.focus()) return { success: true };
    // It was just being closed.
    forget(present);
    return openPortal(provider, prefill);
  }
  closeWithMainWindow();
  const visit: PortalVisit = new PortalVisit(config, prefill, () => forget(visit));
  visits.set(provider, visit);
  try {
    await visit.open();
  } catch (error) {
    forget(visit);
    throw error;
  }
  return { success: true };
}

/** One that has just closed stays closed: what was read there may still be on its way into the vault. */
export async function showPortal(provider: PortalProvider): Promise<{ success: true }> {
  await visits.get(provider)?.focus();
  return { success: true };
}

/** A window that closes late must not take its successor's place. */
function forget(visit: PortalVisit): void {
  if (visits.get(visit.config.id) === visit) visits.delete(visit.config.id);
}

function closeWithMainWindow(): void {
  const window = EventBroadcaster.getInstance().getMainWindow();
  if (!window || mainWindows.has(window)) return;
  mainWindows.add(window);
  window.on("closed", closePortals);
}

export function closePortals(): void {
  for (const visit of visits.values()) visit.close();
}
