/**
 * Makes the vault writable after sign-in, step by step: this computer holds the edit lock, then has
 * the latest data, then the schema of this build. A step that fails stops the ones behind it.
 */
import { isAppOutdated } from "../../../common/records/app-mode";
import { logger } from "../../app/log";
import { SharedWork, within } from "../../app/waiting";
import { AppModeService } from "../../notices/app-mode";
import { isoNow } from "../../platform/now";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { RELEASE_LIMIT_MS, SyncLockService } from "../lock/sync-lock";
import { SchemaCompatibilityService } from "./schema-compatibility";
import { VaultSyncService } from "./vault-sync";

export interface EnsureReadyOptions {
  /** Repeats only the steps whose gates don't pass. */
  resume?: boolean;
  /** Takes the edit lock even from another computer. */
  forceAcquireLock?: boolean;
  /** Nobody asked for it. */
  quietly?: boolean;
}

export class ReadinessChain {
  private readonly lock = SyncLockService.getInstance();
  private readonly chains = new SharedWork<void>();

  /** Answers whether the vault is writable. A call while a chain runs shares it, whatever its options. */
  async run(options: EnsureReadyOptions = {}): Promise<boolean> {
    const { session } = this.lock;
    await this.chains.run(session, async () => {
      await this.carryOut(session, options);
      await this.giveLockBackIfOutdated(session);
    });
    return session === this.lock.session && AppModeService.getInstance().canWrite();
  }

  private async carryOut(session: number, options: EnsureReadyOptions): Promise<void> {
    const resume = options.resume === true;
    const force = options.forceAcquireLock === true;
    const isOver = () => session !== this.lock.session;
    const isNeeded = (gate: "syncLock" | "dataUpToDate" | "schemaCompatible") =>
      !resume || !passes(gate);
    logger.info("BackgroundTaskManager: ensureAppModeReady", { resume, force });

    if (isOver()) return;
    // Why Google couldn't be asked for the data, such as a lapsed sign-in, shows at the lock.
    const { dataUpToDate } = AppModeService.getInstance().getSnapshot().gates;
    if (isNeeded("syncLock") || force || dataUpToDate?.isUnanswered) {
      await this.acquireSyncLock(force, options.quietly === true);
    }
    // Only now: taking the lock puts the data in question again.
    if (isOver() || !passes("syncLock")) return;
    if (isNeeded("dataUpToDate")) await this.ensureDataUpToDate();
    if (isOver() || !passes("syncLock") || !passes("dataUpToDate")) return;
    if (isNeeded("schemaCompatible")) await this.ensureSchemaReady();
  }

  private async acquireSyncLock(force: boolean, quietly: boolean): Promise<void> {
    const { outcome } = await this.lock.acquire({
      force,
      quietly,
      whenTakenLate: () => void this.run({ resume: true }),
    });
    logger.info(`BackgroundTaskManager: Sync lock outcome: ${outcome}`);
  }

  private async ensureDataUpToDate(): Promise<void> {
    try {
      const answer = await VaultSyncService.getInstance().ensureFresh();
      const outcome = answer.success ? answer.status : answer.reason;
      logger.info(`BackgroundTaskManager: Freshness outcome: ${outcome}`);
    } catch (error) {
      logger.error("BackgroundTaskManager: The freshness check failed", error);
      AppModeService.getInstance().reportGateStatus("dataUpToDate", {
        ok: false,
        state: "failed",
        updatedAt: isoNow(),
      });
    }
  }

  private async ensureSchemaReady(): Promise<void> {
    const schema = SchemaCompatibilityService.getInstance();
    try {
      const isReady = await schema.ensureSchemaReady();
      logger.info(`BackgroundTaskManager: Schema readiness: ${isReady ? "ready" : "not ready"}`);
    } catch (error) {
      logger.error("BackgroundTaskManager: The schema check failed", error);
      schema.reportFailed();
    }
  }

  /** Nothing can be changed here before an update. As at a sign-out, unsent edits keep the lock. */
  private async giveLockBackIfOutdated(session: number): Promise<void> {
    if (!isAppOutdated(AppModeService.getInstance().getSnapshot()) || !passes("syncLock")) return;
    if (CloudKnowledge.getInstance().isPrimaryBehind()) return;
    const released = await within(RELEASE_LIMIT_MS, this.lock.release());
    if (released?.answer.success && session === this.lock.session) this.lock.reportReleased();
  }
}

function passes(gate: "syncLock" | "dataUpToDate" | "schemaCompatible"): boolean {
  return AppModeService.getInstance().getSnapshot().gates[gate]?.ok === true;
}
