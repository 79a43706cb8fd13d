/** Saves what the portal windows read at the depositories, and tells the window how it went. */
import type { PortalDataReadyOutcome } from "../../../common/records/portals";
import { logger } from "../../app/log";
import { sentenceOf } from "../../app/refusal";
import { untilAnswered } from "../../app/unanswered";
import { staySignedInDuring } from "../../keys/stay-signed-in";
import { checkWriteAllowed } from "../../notices/app-mode";
import type { CdslCapturePayload } from "../../notices/captures";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { updateEquityPrices } from "../prices/price-update";
import { type DematCapture, readCapture } from "./capture";
import { saveCapture } from "./capture-save";
import { CDSL, type Depository, NSDL } from "./depositories";

type Payload = Partial<CdslCapturePayload>;

/** A refused change has told the window already. */
const REFUSED: PortalDataReadyOutcome = { outcome: "save_failed", error: "" };

export function subscribeToCaptures(): void {
  const events = EventBroadcaster.getInstance();
  events.on("cdsl-payload-ready", async (payload) =>
    events.broadcast("cdsl-data-ready", await untilAnswered(() => receive(CDSL, payload))),
  );
  events.on("nsdl-payload-ready", async (payload) => {
    // One account, whose details stand beside the login.
    const boids = [payload] as Payload["boids"];
    const received = untilAnswered(() => receive(NSDL, { ...payload, boids }));
    events.broadcast("nsdl-data-ready", await received);
  });
}

/** Never fails. */
function receive(depository: Depository, payload: Payload): Promise<PortalDataReadyOutcome> {
  return staySignedInDuring(async () => {
    const { name, subscriber, hasSeveralAccounts } = depository;
    const saved: PortalDataReadyOutcome = { outcome: "saved" };
    try {
      if (!checkWriteAllowed()) {
        logger.info(`${subscriber}: write blocked — skipping ${name} save`);
        return REFUSED;
      }
      const capture = readCapture(depository, payload);
      if (!capture) return { outcome: "invalid_data" };
      if (!(await saveCapture(depository, capture))) return REFUSED;
      if (hasSeveralAccounts) Object.assign(saved, extentOf(capture));
    } catch (cause) {
      logger.error(`${subscriber}: ${name} save failed`, cause);
      const error = sentenceOf(cause, `Failed to save ${name} data.`);
      return { outcome: "save_failed", error };
    }
    logger.info(`${subscriber}: ${name} save complete`, saved);
    await updateEquityPrices().catch((error) =>
      logger.error(`${subscriber}: auto equity price refresh failed`, error),
    );
    return saved;
  });
}

/** The portal may have shown an account twice, or without a list that can be read. */
function extentOf({
  accounts,
  unread,
}: DematCapture): Pick<PortalDataReadyOutcome, "boidCount" | "warning"> {
  const all = new Set([...accounts.map(({ boid }) => boid), ...unread]).size;
  const readable = accounts.filter(({ holdings }) => holdings);
  const boidCount = new Set(readable.map(({ boid }) => boid)).size;
  if (boidCount === all) return { boidCount };
  const warning = `${boidCount} of ${all} accounts could be read; the others keep their earlier holdings.`;
  return { boidCount, warning };
}
