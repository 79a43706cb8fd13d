/**
 * Tells the user of data that was kept aside because what came from Google Drive in its place may lack
 * some of it. The notice comes with every sign-in until it has been read.
 */
import { existsSync, readdirSync } from "node:fs";
import { BackgroundEvent } from "../../../common/events";
import { PathManager } from "../../app/paths";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { NotificationHelper, NotificationService } from "../../notices/notifications";
import { UNSENT_FILE } from "../../store/cloud-swap";
import { CloudKnowledge } from "../cloud/cloud-knowledge";

export function tellOfKeptCopies(): void {
  const knowledge = CloudKnowledge.getInstance();
  for (const name of listKeptCopies()) {
    const isShown = NotificationService.getInstance().findBySource(name) !== null;
    if (isShown || knowledge.isCopyKnown(name)) continue;
    const id = NotificationHelper.warning(
      "Changes kept aside",
      `Data from Google Drive has taken the place of what was on this device. That is kept in "${name}" in the vault folder. If you miss something, contact support.`,
      name,
    );
    const stop = EventBroadcaster.getInstance().on(BackgroundEvent.NOTIFICATION_READ, (read) => {
      if (read.id !== id) return;
      stop();
      knowledge.copyIsKnown(name);
    });
  }
}

function listKeptCopies(): string[] {
  const folder = PathManager.getInstance().getVaultRoot();
  return existsSync(folder) ? readdirSync(folder).filter((name) => UNSENT_FILE.test(name)) : [];
}
