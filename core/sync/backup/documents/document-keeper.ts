/**
 * Sees to the documents each time this computer may change the vault: fetches those whose files are
 * elsewhere, and finds out what the drives have lost.
 */
import { logger } from "../../../app/log";
import { codeOf } from "../../../app/refusal";
import { AppModeService } from "../../../notices/app-mode";
import { platform } from "../../../platform/platform";
import { type EmailAccountRecord, EmailRepository } from "../../../store/email-accounts";
import { announceSyncEnd } from "../../cloud/drive-events";
import { withDrive } from "../../cloud/primary-drive";
import { BackupStatusRepository } from "../backup-status";
import { backupSentenceOf } from "../database-backup";
import { compareWithDrive } from "../drive-comparison";
import { DocumentPrefetchService } from "./document-prefetch";

const TRY_AGAIN_MS = 300_000;

export class DocumentKeeper {
  private static instance: DocumentKeeper | null = null;
  private readonly appMode = AppModeService.getInstance();
  private readonly prefetch = DocumentPrefetchService.getInstance();
  private leave = () => {};
  /** Raised whenever the vault becomes writable or stops being so. */
  private generation = 0;

  static getInstance(): DocumentKeeper {
    DocumentKeeper.instance ??= new DocumentKeeper();
    return DocumentKeeper.instance;
  }

  /** From sign-in until sign-out. */
  start(): void {
    this.stop();
    let wasWritable = false;
    const look = () => {
      const isWritable = this.appMode.canWrite();
      if (isWritable === wasWritable) return;
      wasWritable = isWritable;
      this.generation++;
      if (isWritable) this.begin();
    };
    this.leave = this.appMode.onModeChanged(look);
    look();
  }

  stop(): void {
    this.leave();
    this.generation++;
    this.prefetch.stop();
  }

  private begin(): void {
    const { generation } = this;
    const isOver = () => generation !== this.generation;
    this.prefetch.start();
    for (const account of new EmailRepository().getAllEmailsWithBackupEnabled()) {
      void this.compare(account, isOver);
    }
  }

  private async compare(account: EmailAccountRecord, isOver: () => boolean): Promise<void> {
    while (!isOver()) {
      try {
        return await withDrive(account, (drive) => compareWithDrive(drive, account.id, isOver));
      } catch (error) {
        logger.warn("DocumentKeeper: A drive can't be compared", account.email, error);
        if (isOver() || !new EmailRepository().getEmailById(account.id)?.backup_enabled) return;
        if (codeOf(error) === "signInLapsed") showLapsedSignIn(account, backupSentenceOf(error));
      }
      await platform().clock.sleep(TRY_AGAIN_MS);
    }
  }
}

/** Whoever withdrew the access may have deleted everything, and without an edit no backup finds out. */
function showLapsedSignIn(account: EmailAccountRecord, error: string): void {
  const failure = { lastSyncStatus: "failure", lastSyncError: error } as const;
  new BackupStatusRepository().createOrUpdateStatus(account.id, failure);
  announceSyncEnd(account, { success: false, error });
}
