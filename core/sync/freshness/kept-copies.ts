/**
 * Tells the user of edits that never reached Google Drive and were kept aside when newer data came
 * from another computer. The notice comes with every sign-in until it has been read.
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
      `Another computer's newer data has taken the place of the data on this one. Changes made here that were never backed up are kept in "${name}" in the vault folder.`,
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
