/**
 * Tells the user of a damaged database right after the sign-in. Otherwise everything would pass for
 * backed up until the next edit, which no drive gets any more.
 */
import { NotificationPriority, NotificationType } from "../../../common/notifications";
import { DATABASE_DAMAGED } from "../../../common/records/backup";
import { logger } from "../../app/log";
import { NotificationHelper } from "../../notices/notifications";
import { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";
import { announceSyncEnd } from "../cloud/drive-events";
import { BackupStatusService } from "./backup-status";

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
    // The window opens its dialog about them.
    for (const drive of new EmailRepository().getAllEmailsWithBackupEnabled())
      announceSyncEnd(drive, { success: false, error: DATABASE_DAMAGED });
  } catch (error) {
    // Signed out meanwhile: the next sign-in looks again.
    if (database.isOpen()) logger.error("The database could not be checked for damage", error);
  }
}
