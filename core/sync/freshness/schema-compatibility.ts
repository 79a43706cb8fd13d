/**
 * Brings the vault's schema to this build's version, and refuses to write to a vault that a newer
 * build has changed. Runs only once this computer holds the lock and has the latest data.
 */
import type { GateStatus } from "../../../common/records/app-mode";
import { refusalOfDisk } from "../../app/disk-full";
import { logger } from "../../app/log";
import { AppModeService } from "../../notices/app-mode";
import { isoNow } from "../../platform/now";
import { DatabaseService } from "../../store/database";
import { programSchemaVersion } from "../../store/schema/migrations";

export class SchemaCompatibilityService {
  private static instance: SchemaCompatibilityService | null = null;

  static getInstance(): SchemaCompatibilityService {
    SchemaCompatibilityService.instance ??= new SchemaCompatibilityService();
    return SchemaCompatibilityService.instance;
  }

  async ensureSchemaReady(): Promise<boolean> {
    const database = DatabaseService.getInstance();
    const wanted = programSchemaVersion();
    const version = database.getDbSchemaVersion();
    if (version === null) {
      logger.warn("SchemaCompatibilityService: database not open after sync lock held");
      return this.reportFailed();
    }
    if (version > wanted) return this.report({ ok: false, state: "appOutdated" });
    if (version < wanted) this.report({ ok: false, state: "migrating" });
    try {
      database.applySchemaAndMigrations();
    } catch (error) {
      logger.error("SchemaCompatibilityService: the schema can't be applied", error);
      return this.report({ ok: false, state: "failed", ...refusalOfDisk(error) });
    }
    const reached = database.getDbSchemaVersion();
    if (reached !== wanted) {
      logger.error("SchemaCompatibilityService: the schema ended at version", reached);
      return this.reportFailed();
    }
    return this.report({ ok: true, state: "ready" });
  }

  reportFailed(): boolean {
    return this.report({ ok: false, state: "failed" });
  }

  private report(status: Omit<GateStatus<"schemaCompatible">, "updatedAt">): boolean {
    const updatedAt = isoNow();
    AppModeService.getInstance().reportGateStatus("schemaCompatible", { ...status, updatedAt });
    return status.ok;
  }
}
