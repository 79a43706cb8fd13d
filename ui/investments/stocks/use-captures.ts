/** The way to the depositories' portals, and what comes back from there. */
import { useCallback, useEffect, useState } from "react";
import { DEPOSITORIES, type Depository, depositoryOf } from "../../../common/depositories";
import type { PortalDataReadyOutcome, PortalOptions } from "../../../common/records/portals";
import type { DematAccountView } from "../../../common/records/stocks";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { messageOf } from "../../shell/message-of";
import { useSnackbar } from "../../shell/snackbar";
import { trackStocks } from "./stock-events";

/**
 * Opening a portal and learning how the visit ended are separate: `link` and `sync` only start it,
 * and the result comes later through background events. `visited` spans the time between for a new
 * account; `onSaved` runs once data has been stored.
 */
export function useCaptures(onSaved: () => void) {
  const { showSnackbar } = useSnackbar();
  /** Whose portal is being visited for a new account. */
  const [visited, setVisited] = useState<Depository | null>(null);

  /** Answers whether the portal opened. A refusal is explained by the read-only notice. */
  const open = useCallback(
    async (depository: Depository, options?: PortalOptions): Promise<boolean> => {
      const portal = desktopBridge()?.api.portal;
      if (!portal) {
        showSnackbar("Portal is only available in the desktop app", "info");
        return false;
      }
      try {
        const answer = await portal.open(depository, options);
        // A missing answer counts as not opened.
        return answer?.success === true;
      } catch (error) {
        logger.error("StocksPage: the portal could not be opened", error);
        const reason = messageOf(error);
        // The error's own words go first, and the general sentence covers an error without any.
        showSnackbar(reason || `Failed to open ${DEPOSITORIES[depository]} portal`, "error");
        return false;
      }
    },
    [showSnackbar],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: what it uses does the same all the time
  useEffect(() => {
    const fail = (reason: string) => {
      trackStocks("demat_save_failed", { source: "portal" });
      showSnackbar(reason, "error");
    };
    // Handles the end of a visit for both depositories. A count that is not given is taken as 1,
    // and any outcome other than the two named is reported as a failed retrieval.
    const tell = (label: string, answer: PortalDataReadyOutcome) => {
      const { outcome, boidCount = 1, warning, error } = answer;
      // Cleared first, whatever the outcome, so the link buttons do not stay on a visit that is
      // over.
      setVisited(null);
      if (outcome === "saved") {
        trackStocks("demat_account_saved", { source: "portal", boidCount });
        const done = "Demat account synced successfully";
        if (warning) showSnackbar(`${done}. ${warning}`, "warning");
        else showSnackbar(done, "success");
        // This is the `onSaved` of the first render, since the effect subscribes once; later ones
        // have to do the same.
        onSaved();
      } else if (outcome === "save_failed") {
        // Without a word it was refused because the application is read-only.
        if (error !== "") fail(error ?? "Failed to save demat data");
      } else fail(`Failed to retrieve data from ${label}. Please try again.`);
    };
    const cancel = (depository: Depository) => {
      setVisited(null);
      // The event name is built from the depository and still checked, as `StockEvents` lists one
      // for each; a further depository would need its own there.
      trackStocks(`${depository}_portal_canceled`);
      showSnackbar(`${DEPOSITORIES[depository]} login canceled`, "info");
    };
    const events = desktopBridge()?.events.background;
    // Each subscription gives back the function that ends it, or undefined without a bridge, hence
    // the optional call in the cleanup.
    const ends = [
      events?.onCdslDataReady((outcome) => tell("CDSL", outcome)),
      events?.onNsdlDataReady((outcome) => tell("NSDL", outcome)),
      events?.onCdslCanceled(() => cancel("cdsl")),
      events?.onNsdlCanceled(() => cancel("nsdl")),
    ];
    return () => {
      for (const end of ends) end?.();
    };
  }, []);

  return {
    visited,
    async link(depository: Depository) {
      // A second click on the same depository asks for the portal already open and leaves
      // `visited` alone, whatever the answer.
      if (visited === depository) return void open(depository, { isOpen: true });
      // Set before the wait, so the buttons react at once. If "cdsl" fails after "nsdl" was begun,
      // `last` is "nsdl" and stays.
      setVisited(depository);
      // It stays until the visit ends, unless another one has begun.
      if (!(await open(depository))) setVisited((last) => (last === depository ? null : last));
    },
    sync: useCallback(
      ({ id, boid }: Pick<DematAccountView, "id" | "boid">) => {
        // The BOID tells which portal to open, and the id names the account to refresh. `visited`
        // is left alone, as no account is being added.
        open(depositoryOf(boid), { dpDetailId: id });
      },
      [open],
    ),
  };
}
