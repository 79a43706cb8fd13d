/** Saves what was read from the provident fund's portal, and tells the window what came of it. */
import type { PortalDataReadyOutcome } from "../../../common/records/portals";
import { logger } from "../../app/log";
import { checkWriteAllowed } from "../../notices/app-mode";
import type { EpfoScrapePayload } from "../../notices/captures";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { NOT_CAPTURED, saveFromPortalPayload } from "./epf-accounts";

export function registerEpfPortalSubscriber(): void {
  const events = EventBroadcaster.getInstance();
  events.on("epfo-payload-ready", (payload) =>
    events.broadcast("epfo-data-ready", outcomeOf(payload)),
  );
}

/** The payload comes from a foreign page, so it may be anything. */
function outcomeOf(payload: EpfoScrapePayload | null | undefined): PortalDataReadyOutcome {
  if (!checkWriteAllowed()) {
    logger.info("registerEpfPortalSubscriber: write blocked — skipping EPFO save");
    return { outcome: "save_failed", error: "" };
  }
  if (payload?.verification !== true) return { outcome: "invalid_data", message: NOT_CAPTURED };
  const answer = saveFromPortalPayload(payload);
  if (!answer.success)
    return { outcome: "save_failed", error: answer.error || "Failed to save EPF data" };
  const { id, linked, warning } = answer;
  return { outcome: "saved", id, linked, ...(warning && { warning }) };
}
