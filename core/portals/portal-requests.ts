/** Opens the windows in which people sign in at the portals. */
import { BLOCKED, type Feature, isVaultHidden } from "../app/requests";
import { atSessionMoment } from "../notices/session-moments";
import { storedPrefill } from "./stored-prefill";
import { closePortals, openPortal, showPortal } from "./windows/portal-windows";

export const portals: Feature = {
  requests: {
    portal: {
      // After a sign-out has begun nobody would close it, and it shows saved logins.
      open: async (provider, options) => {
        if (isVaultHidden()) return BLOCKED;
        if (options?.isOpen) return showPortal(provider);
        return openPortal(provider, storedPrefill(provider, options));
      },
    },
  },
  start: () => void atSessionMoment("signing-out", closePortals),
};
