/** Tells the window when work on a drive begins and ends; it reads the status of all drives anew then. */
import type { CloudSyncComplete } from "../../../common/bridge/pushes";
import { BackgroundEvent } from "../../../common/events";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { isoNow } from "../../platform/now";
import type { EmailAccountRecord } from "../../store/email-accounts";

type Drive = Pick<EmailAccountRecord, "id" | "email" | "provider">;

export function announceSyncStart({ id: emailId, email }: Drive, timestamp = isoNow()): void {
  const start = { timestamp, emailId, email };
  EventBroadcaster.getInstance().broadcast(BackgroundEvent.CLOUD_SYNC_START, start);
}

/** Also for news of a drive that no work has brought. */
export function announceSyncEnd(
  { id: emailId, email, provider }: Drive,
  outcome: Pick<CloudSyncComplete, "success" | "fileId" | "error">,
  timestamp = isoNow(),
): void {
  const end = { timestamp, emailId, email, provider, ...outcome };
  EventBroadcaster.getInstance().broadcast(BackgroundEvent.CLOUD_SYNC_COMPLETE, end);
}
