/** The way to the provident fund's portal, and what comes back from there. */
import { useEffect } from "react";
import type { PortalDataReadyOutcome, PortalOptions } from "../../../../common/records/portals";
import { desktopBridge } from "../../../shell/bridge/desktop-shell";
import { logger } from "../../../shell/bridge/logger";
import { messageOf } from "../../../shell/message-of";
import { useSnackbar } from "../../../shell/snackbar";
import { trackIn } from "../scheme";

/** Its window opens beside this one. A refusal is explained by the read-only notice. */
export function useOpenPortal() {
  const { showSnackbar } = useSnackbar();
  return async (options?: PortalOptions) => {
    try {
      await desktopBridge()?.api.portal.open("epfo", options);
    } catch (error) {
      logger.error("EPFO portal could not be opened", error);
      const reason = messageOf(error);
      showSnackbar(reason || "Failed to open EPFO portal", "error");
    }
  };
}

/** Tells the user how a visit to the portal ended. */
export function usePortalOutcome(onSaved: () => void): void {
  const { showSnackbar } = useSnackbar();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it uses does the same all the time
  useEffect(() => {
    const fail = (reason: string) => {
      trackIn("epf", "account_save_failed", { source: "portal" });
      showSnackbar(reason, "error");
    };
    const tell = ({ outcome, linked, warning, error, message }: PortalDataReadyOutcome) => {
      if (outcome === "saved") {
        trackIn("epf", "account_saved", { source: "portal", linked });
        const done = "EPF account added successfully";
        if (warning) showSnackbar(`${done}. ${warning}`, "warning");
        else showSnackbar(done, "success");
        onSaved();
      } else if (outcome === "save_failed") {
        // Without a word it was refused because the application is read-only.
        if (error) fail(error);
      } else fail(message || "Failed to retrieve EPF data. Please try again.");
    };
    const { onEpfoDataReady, onEpfoCanceled } = desktopBridge()?.events.background ?? {};
    const ends = [
      onEpfoDataReady?.(tell),
      onEpfoCanceled?.(() => {
        trackIn("epf", "epfo_portal_canceled");
        showSnackbar("EPFO portal closed", "info");
      }),
    ];
    return () => {
      for (const end of ends) end?.();
    };
  }, []);
}
