/**
 * Tells the user of a damaged database right after the sign-in. Otherwise everything would pass for
 * backed up until the next edit, which no drive gets any more.
 */
import { BackgroundEvent } from "../../common/events";
import { NotificationPriority, NotificationType } from "../../common/notifications";
import { DATABASE_DAMAGED } from "../../common/records/backup";
import { logger } from "../app/log";
import { EventBroadcaster } from "../notices/event-broadcaster";
import { NotificationHelper } from "../notices/notifications";
import { isoNow } from "../platform/now";
import { DatabaseService } from "../store/database";
import { BackupStatusService } from "./backup/backup-status";
import { EmailRepository } from "./google/email-accounts";

/** Never rejects. The check takes its time with a large vault, and nobody waits for it. */
export async function tellOfDamage(): Promise<void> {
  const database = DatabaseService.getInstance();
  try {
    if (await database.isIntact()) return;
    logger.error("The database is damaged");
    BackupStatusService.getInstance().markDatabaseDamaged();
    NotificationHelper.upsertDomainNotification({
      source: "database-damage",
      type: NotificationType.ERROR,
      priority: NotificationPriority.CRITICAL,
      title: "Vault damaged",
      message: DATABASE_DAMAGED,
    });
    new EmailRepository().getAllEmailsWithBackupEnabled().forEach(announce);
  } catch (error) {
    // Signed out meanwhile: the next sign-in looks again.
    if (database.isOpen()) logger.error("The database could not be checked for damage", error);
  }
}

/** The window looks at its drives anew then, and opens its dialog. */
function announce({ id, email, provider }: { id: number; email: string; provider: string }): void {
  EventBroadcaster.getInstance().broadcast(BackgroundEvent.CLOUD_SYNC_COMPLETE, {
    timestamp: isoNow(),
    emailId: id,
    email,
    provider,
    success: false,
    error: DATABASE_DAMAGED,
  });
}
