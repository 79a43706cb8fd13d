/** Opens the windows in which people sign in at the portals. */
import type { Feature } from "../app/requests";
import { atSessionMoment } from "../notices/session-moments";
import { storedPrefill } from "./stored-prefill";
import { closePortals, openPortal } from "./windows/portal-windows";

export const portals: Feature = {
  requests: {
    portal: {
      open: (provider, options) => openPortal(provider, storedPrefill(provider, options)),
    },
  },
  start: () => void atSessionMoment("signing-out", closePortals),
};
