/**
 * The one connection to the household's encrypted database: creates, opens, describes, closes and
 * deletes it. Images of it and the swap with a copy from the cloud have files of their own.
 */
import { existsSync } from "node:fs";
import { AnalyticsService } from "../app/analytics";
import { readStart } from "../app/file-start";
import { logger } from "../app/log";
import { PathManager } from "../app/paths";
import { CodedFailure, codeOf, messageOf } from "../app/refusal";
import { mayAskerRead } from "../app/requests";
import { memoryOf, WorkThread } from "../app/work-thread";
import { systemClock } from "../platform/clock";
import { platform } from "../platform/platform";
import {
  type ReplaceResult,
  replaceLiveDatabase,
  type SwapOptions,
  undoInterruptedSwap,
} from "./cloud-swap";
import {
  type Connection,
  configureEncryption,
  deleteDatabaseFiles,
  type EncryptionOptions,
  openFile,
} from "./connection";
import type { ImageWork } from "./image-thread-program";
import type { BackupFileResult, MaterializeResult } from "./images";
import { addStandIns, removeStandIns } from "./schema/older-vault";
import { applyDatabaseSchema } from "./schema/schema";

export interface OpenOptions {
  readonly?: boolean;
  /** Leaves the schema as it is; `applySchemaAndMigrations` brings it up to date later. */
  deferSchema?: boolean;
}

export interface DatabaseStatus {
  dbPath: string;
  isInitialized: boolean;
  isIntegrityValid: boolean;
  currentVersion: number | null;
  lastBackupVersion: number | null;
  lastBackupAt: string | null;
  canAccessData: boolean;
}

export const UNREADABLE = "Invalid password or corrupted database";
/** What the user reads who asks for something after the vault has closed. */
export const VAULT_CLOSED =
  "Database connection is not available. Please re-authenticate to continue.";
const NOT_INITIALIZED = "Database is not initialized";

export class DatabaseService {
  private static instance: DatabaseService | null = null;

  private db: Connection | null = null;
  /** The file that was asked for; without one, the vault's usual place. */
  private dbPath: string | null = null;
  /** For the second connection, which images are read by. The engine keeps it just as long itself. */
  private key: Uint8Array | null = null;
  private readonly images = new WorkThread<ImageWork>("image-thread");
  /** Another file may be put in the open one's place. */
  private readonly saltsWhenOpened = new WeakMap<Connection, string>();

  static getInstance(): DatabaseService {
    DatabaseService.instance ??= new DatabaseService();
    return DatabaseService.instance;
  }

  // --- opening and closing -----------------------------------------------------------------------

  async createDatabase(key: Uint8Array, path?: string): Promise<void> {
    this.refuseWhenOpen();
    try {
      const file = this.choosePath(path);
      if (existsSync(file)) {
        throw new Error("Database already exists. Cannot create new database.");
      }
      this.db = openFile(file, { mustExist: false });
      followClock(this.db);
      configureEncryption(this.db, key);
      this.key = Uint8Array.from(key);
      applyDatabaseSchema(this.db);
      if (!this.getDatabaseStatus().canAccessData) {
        throw new Error("Database appears to be empty or corrupted");
      }
    } catch (error) {
      logger.error("Failed to create database:", error);
      AnalyticsService.getInstance().trackAuthDatabaseFailure("create", messageOf(error));
      this.close();
      throw error;
    }
  }

  async openDatabase(key: Uint8Array, path?: string, options: OpenOptions = {}): Promise<void> {
    this.refuseWhenOpen();
    const { readonly = false, deferSchema = false } = options;
    try {
      const file = this.choosePath(path);
      if (!existsSync(file)) {
        throw new CodedFailure(
          "vaultMissing",
          "Database file not found. Please complete onboarding first.",
        );
      }
      undoInterruptedSwap(file);
      this.db = openFile(file, { readonly, mustExist: true });
      followClock(this.db);
      configureEncryption(this.db, key, { readonly });
      this.key = Uint8Array.from(key);
      if (!deferSchema) {
        // An emptied file would get a schema and pass for the household's vault.
        if (!hasTables(this.db)) throw new CodedFailure("vaultUnreadable", UNREADABLE);
        applyDatabaseSchema(this.db);
      }
      refuseUnreadable(this.db);
      addStandIns(this.db);
    } catch (error) {
      logger.error("Failed to open database:", error);
      if (codeOf(error) !== "vaultUnreadable") {
        AnalyticsService.getInstance().trackAuthDatabaseFailure("open", messageOf(error));
      }
      this.close();
      throw error;
    }
  }

  applySchemaAndMigrations(): void {
    const db = this.connection();
    removeStandIns(db);
    try {
      applyDatabaseSchema(db);
    } finally {
      addStandIns(db);
    }
  }

  /** Breaks off an image that is being made: nobody is left who could use it. */
  close(): void {
    this.forget()?.close();
    this.images.askToStop();
  }

  deleteDatabase(): void {
    this.close();
    this.deleteDatabaseFilesIfExist(this.getDatabasePath());
    this.dbPath = null;
  }

  deleteDatabaseFilesIfExist(path: string): void {
    for (const failure of deleteDatabaseFiles(path)) {
      logger.warn("DatabaseService: Failed to delete database file", failure);
    }
  }

  configureEncryption(connection: Connection, key: Uint8Array, options?: EncryptionOptions): void {
    configureEncryption(connection, key, options);
  }

  // --- the open database -------------------------------------------------------------------------

  isOpen(): boolean {
    return this.shown !== null;
  }

  getDatabase(): Connection {
    const { shown } = this;
    if (!shown) {
      throw new Error(
        "Database not initialized. Please call createDatabase() or openDatabase() first.",
      );
    }
    return shown;
  }

  getDatabasePath(): string {
    return this.dbPath ?? this.getDefaultDatabasePath();
  }

  /**
   * Tells this database from every other one, also from what is put in its place by hand: the cipher's
   * salt, with which the file begins, is new at each creation and swap. Null when there is none.
   */
  getFileIdentity(): string | null {
    const { db } = this;
    const salt = (db && this.saltsWhenOpened.get(db)) ?? readStart(this.getDatabasePath(), 16);
    if (db && salt) this.saltsWhenOpened.set(db, salt);
    return salt;
  }

  getDefaultDatabasePath(): string {
    try {
      return PathManager.getInstance().getDatabasePath();
    } catch {
      throw new Error(
        "The application's folders are not known yet. Please provide a database path.",
      );
    }
  }

  /**
   * Reads the whole file to check it, which takes long on a large one. To know whether a database
   * is open or which data version it holds, use `isOpen` and `getCurrentVersion`.
   */
  getDatabaseStatus(): DatabaseStatus {
    const status: DatabaseStatus = {
      dbPath: this.getDatabasePath(),
      isInitialized: this.isOpen(),
      isIntegrityValid: false,
      currentVersion: null,
      lastBackupVersion: null,
      lastBackupAt: null,
      canAccessData: false,
    };
    if (!this.db) return status;
    try {
      const canAccessData = hasTables(this.db);
      const integrity = this.db.pragma("integrity_check", { simple: true });
      const version = readVersionRow(this.db);
      return {
        ...status,
        canAccessData,
        isIntegrityValid: integrity === "ok",
        currentVersion: version?.current_version ?? null,
        lastBackupVersion: version?.last_backup_version ?? null,
        lastBackupAt: version?.last_backup_at ?? null,
      };
    } catch (error) {
      logger.error("Error checking database status:", error);
      return status;
    }
  }

  /** Reads the whole file, beside everything else; rejects when the database is closed meanwhile. */
  async isIntact(): Promise<boolean> {
    const { key } = this;
    if (!key) throw new Error(NOT_INITIALIZED);
    return this.images.run("isLiveDatabaseIntact", this.getDatabasePath(), key);
  }

  getCurrentVersion(): number {
    return readVersionRow(this.connection())?.current_version ?? 0;
  }

  getLastBackupVersion(): number {
    return readVersionRow(this.connection())?.last_backup_version ?? 0;
  }

  getDbSchemaVersion(): number | null {
    const { shown } = this;
    if (!shown) return null;
    try {
      return shown.pragma("user_version", { simple: true }) as number;
    } catch (error) {
      logger.error("Failed to read database schema version:", error);
      return null;
    }
  }

  async updateLastBackupVersion(version: number): Promise<void> {
    const db = this.connection();
    try {
      db.prepare(
        `UPDATE db_version SET last_backup_version = ?, last_backup_at = CURRENT_TIMESTAMP,
         last_updated = CURRENT_TIMESTAMP WHERE id = 1`,
      ).run(version);
    } catch (error) {
      logger.error("Failed to update last backup version:", error);
      throw error;
    }
  }

  async executeQuery<Row>(sql: string, parameters: readonly unknown[] = []): Promise<Row[]> {
    const db = this.connection();
    try {
      return db.prepare(sql).all(...parameters) as Row[];
    } catch (error) {
      logger.error("Query execution failed:", error);
      throw error;
    }
  }

  // --- images and the swap with a cloud copy -----------------------------------------------------

  /** A database file at this path, under the backup key. */
  createBackupDatabaseFile(
    targetPath: string,
    backupKey: Uint8Array,
    databaseKey: Uint8Array,
  ): Promise<BackupFileResult> {
    return this.makeImage("createBackupDatabaseFile", databaseKey, backupKey, targetPath);
  }

  /** The image that goes to the cloud: plain SQLite, sealed with the backup key. */
  createBackupDatabaseBuffer(targetPath: string, backupKey: Uint8Array): Promise<BackupFileResult> {
    return this.makeImage("createBackupDatabaseBuffer", this.key, backupKey, targetPath);
  }

  /** Rejects unless the sealed image at this path is whole and under this key. */
  checkSealedImage(path: string, backupKey: Uint8Array): Promise<void> {
    return this.images.run("checkSealedFile", path, backupKey);
  }

  /** Work on a whole image will follow soon, and begins sooner then. */
  expectImage(): void {
    this.images.warmUp();
  }

  /** Takes the image's memory over: the caller's buffer is empty afterwards. */
  async materializeSealedImageToDekFile(
    image: Buffer,
    backupKey: Uint8Array,
    databaseKey: Uint8Array,
    targetPath: string,
  ): Promise<MaterializeResult> {
    const sealed = memoryOf(image);
    try {
      return await this.images.run(
        "materializeSealedImageToDekFile",
        sealed,
        backupKey,
        databaseKey,
        targetPath,
        PathManager.getInstance().getDocumentsDir(),
      );
    } catch (error) {
      this.deleteDatabaseFilesIfExist(targetPath);
      return { success: false, error: messageOf(error) };
    }
  }

  validateBackupDatabase(path: string, key: Uint8Array): Promise<void> {
    return this.images.run("validateBackupDatabase", path, key);
  }

  validateBackupKeySecurity(path: string, databaseKey: Uint8Array): Promise<void> {
    return this.images.run("validateBackupKeySecurity", path, databaseKey);
  }

  /** Resolves when nothing but this service's own connection has the vault's file open. */
  imagesEnded(): Promise<void> {
    return this.images.ended();
  }

  /**
   * Puts a staged copy from the cloud in the live database's place, which has to have the file for
   * itself (`imagesEnded`). The database is closed afterwards, whatever the outcome; the caller opens
   * it again.
   */
  replaceLocalDbFromCloud(stagingPath: string | null, options: SwapOptions = {}): ReplaceResult {
    return replaceLiveDatabase(this.forget(), this.getDatabasePath(), stagingPath, options);
  }

  // --- inside ------------------------------------------------------------------------------------

  private async makeImage(
    kind: "createBackupDatabaseFile" | "createBackupDatabaseBuffer",
    databaseKey: Uint8Array | null,
    backupKey: Uint8Array,
    targetPath: string,
  ): Promise<BackupFileResult> {
    const { db } = this;
    let error = NOT_INITIALIZED;
    if (db && databaseKey) {
      try {
        const path = this.getDatabasePath();
        const image = await this.images.run(kind, path, databaseKey, backupKey, targetPath);
        if (this.db === db) return image;
      } catch (cause) {
        logger.error("DatabaseService: No image was made", cause);
        error = messageOf(cause);
      }
      // Another database may be open by now, and nothing must pass for an image of that.
      this.deleteDatabaseFilesIfExist(targetPath);
    }
    return { success: false, backupVersion: 0, path: "", error };
  }

  /** Answers the connection, which the caller closes. */
  private forget(): Connection | null {
    const { db } = this;
    this.db = null;
    this.key?.fill(0);
    this.key = null;
    return db;
  }

  private refuseWhenOpen(): void {
    if (this.db) throw new Error("Database already initialized");
  }

  private choosePath(path?: string): string {
    if (path) this.dbPath = path;
    return this.getDatabasePath();
  }

  private connection(): Connection {
    const { shown } = this;
    if (!shown) throw new Error("Database not initialized");
    return shown;
  }

  /** The open database, for whoever may see it. */
  private get shown(): Connection | null {
    return this.db && mayAskerRead() ? this.db : null;
  }
}

/** The same instance for whoever prefers a name to a call. */
export const databaseService = DatabaseService.getInstance();

/** The engine stamps rows by the system's clock; a test may have set another one. */
function followClock(connection: Connection): void {
  const { clock } = platform();
  if (clock === systemClock) return;
  connection.function("current_timestamp", () =>
    new Date(clock.now()).toISOString().slice(0, 19).replace("T", " "),
  );
}

interface VersionRow {
  current_version: number | null;
  last_backup_version: number | null;
  last_backup_at: string | null;
}

function hasTables(db: Connection): boolean {
  return (
    db.prepare("SELECT name FROM sqlite_master WHERE type='table' LIMIT 1").get() !== undefined
  );
}

/** A damage elsewhere in the file shows only when that is read. */
function refuseUnreadable(db: Connection): void {
  try {
    readVersionRow(db);
    if (hasTables(db)) return;
  } catch (cause) {
    logger.error("Error reading the database:", cause);
    throw new CodedFailure("vaultUnreadable", UNREADABLE, { cause });
  }
  throw new CodedFailure("vaultUnreadable", UNREADABLE);
}

function readVersionRow(db: Connection): VersionRow | undefined {
  return db
    .prepare(
      "SELECT current_version, last_backup_version, last_backup_at FROM db_version WHERE id = 1",
    )
    .get() as VersionRow | undefined;
}
