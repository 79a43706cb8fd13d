/**
 * The few settings that must be known before the vault is open: how far the first set-up has come,
 * the salt of the master password, updates and finished tours. They live in one JSON file, which
 * holds the only local copy of the salt: without it nobody can open the vault.
 */
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import type { OnboardingPath, OnboardingStep } from "../../common/records/onboarding";
import { isoNow } from "../platform/now";
import { platform } from "../platform/platform";
import { writeFileAtomic, writeJsonAtomic } from "./atomic-write";
import { logger } from "./log";
import { PathManager } from "./paths";

export interface AppConfig {
  onboarding: {
    passwordSetup: boolean;
    emailSignIn: boolean;
    completed: boolean;
    completedAt?: string | null;
    path: string | null;
  };
  security: { salt?: string | null; keyRing?: string | null };
  update: {
    previousAppVersion?: string;
    betaChannel: boolean;
    metadataSyncCompleted: boolean;
  };
  /** When each guided tour was finished, by its name. */
  tours: { completed: Record<string, string> };
  version: string;
  createdAt: string;
  updatedAt: string;
}

export class ConfigService {
  private static instance: ConfigService | null = null;

  private record: AppConfig | null = null;
  /** The file made no sense, but somebody may still find the salt in it. */
  private isFileBroken = false;

  constructor(private readonly path = PathManager.getInstance().getConfigPath()) {}

  /** The one service; another data folder, as each test has its own, gets another one. */
  static getInstance(): ConfigService {
    const path = PathManager.getInstance().getConfigPath();
    if (ConfigService.instance?.path !== path) ConfigService.instance = new ConfigService(path);
    return ConfigService.instance;
  }

  isPasswordSetupComplete(): boolean {
    return Boolean(this.load().onboarding.passwordSetup);
  }

  isEmailSignInComplete(): boolean {
    return Boolean(this.load().onboarding.emailSignIn);
  }

  isOnboardingComplete(): boolean {
    return Boolean(this.load().onboarding.completed);
  }

  getOnboardingStep(): OnboardingStep {
    if (!this.isPasswordSetupComplete()) return "password";
    return this.isEmailSignInComplete() ? "done" : "email";
  }

  getOnboardingPath(): OnboardingPath {
    const { path } = this.load().onboarding;
    return path === "new" || path === "restore" ? path : null;
  }

  setOnboardingPath(path: OnboardingPath): void {
    this.change((config) => {
      config.onboarding.path = path;
    });
    logger.debug("Onboarding: path set to", path);
  }

  markPasswordSetupComplete(): void {
    this.change((config) => {
      config.onboarding.passwordSetup = true;
    });
    logger.debug("Onboarding: password setup complete");
  }

  markEmailSignInComplete(): void {
    this.change((config) => {
      config.onboarding.emailSignIn = true;
    });
    logger.debug("Onboarding: email sign-in complete");
  }

  markOnboardingComplete(): void {
    this.change((config) => {
      config.onboarding.completed = true;
      config.onboarding.completedAt = isoNow();
    });
    logger.debug("Onboarding marked as complete");
  }

  /** A vault from the cloud is in its place here: what opens it, and that it does, in one write. */
  markVaultRestored({ salt, keyRing }: { salt: string; keyRing: string }): void {
    this.change((config) => {
      Object.assign(config.onboarding, { passwordSetup: true, emailSignIn: true });
      Object.assign(config.security, { salt, keyRing });
    });
    logger.debug("Onboarding: vault restored");
  }

  /** Forgets everything, the salt included. */
  resetOnboarding(): void {
    this.change((config) => Object.assign(config, configFrom({})));
    logger.debug("Onboarding reset - all fields reset to default");
  }

  isTourCompleted(tourId: string): boolean {
    const { completed } = this.load().tours;
    return Object.hasOwn(completed, tourId) && Boolean(completed[tourId]);
  }

  markTourCompleted(tourId: string): void {
    this.change((config) => {
      config.tours.completed = { ...config.tours.completed, [tourId]: isoNow() };
    });
    logger.debug("Tour marked complete:", tourId);
  }

  getSalt(): string | null {
    return this.load().security.salt ?? null;
  }

  setSalt(salt: string): void {
    this.change((config) => {
      config.security.salt = salt;
    });
    logger.debug("Salt stored in config");
  }

  /** Under which name the system keeps the vault's keys: empty for none, null while that isn't settled. */
  getKeyRing(): string | null {
    return this.load().security.keyRing ?? null;
  }

  setKeyRing(name: string): void {
    this.change((config) => {
      config.security.keyRing = name;
    });
    logger.debug("Name of the key ring stored in config");
  }

  /**
   * Carries out a change that must not come true later, when its caller has undone everything around it:
   * a refused one doesn't go along with the next.
   */
  nowOrNever(change: () => void): void {
    const before = structuredClone(this.record);
    try {
      change();
    } catch (error) {
      this.record = before;
      throw error;
    }
  }

  /** A copy of the whole record. */
  getConfig(): AppConfig {
    return structuredClone(this.load());
  }

  getConfigPath(): string {
    return this.path;
  }

  getAppVersion(): string {
    return platform().application.version;
  }

  getPreviousAppVersion(): string | null {
    return this.load().update.previousAppVersion ?? null;
  }

  setPreviousAppVersion(version: string): void {
    this.change((config) => {
      config.update.previousAppVersion = version;
    });
    logger.debug("Previous app version set to", version);
  }

  getBetaChannel(): boolean {
    return this.load().update.betaChannel;
  }

  setBetaChannel(enabled: boolean): void {
    this.change((config) => {
      config.update.betaChannel = enabled;
    });
    logger.debug("Beta channel set to", enabled);
  }

  needsPostUpdateMetadataSync(): boolean {
    return this.load().update.metadataSyncCompleted === false;
  }

  setMetadataSyncCompleted(completed: boolean): void {
    this.change((config) => {
      config.update.metadataSyncCompleted = completed;
    });
    logger.debug(`ConfigService: metadataSyncCompleted set to ${completed}`);
  }

  private load(): AppConfig {
    try {
      this.record ??= this.read();
      return this.record;
    } catch (error) {
      // Not kept: the file may hold the salt, so it is tried again at the next call.
      logger.error("Error loading config:", error);
      return configFrom({});
    }
  }

  /** Fails only when there is a file that can't be read at all. */
  private read(): AppConfig {
    let text: string;
    try {
      text = readFileSync(this.path, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return configFrom({});
      throw error;
    }
    try {
      const stored: unknown = JSON.parse(text);
      if (typeof stored !== "object" || stored === null || Array.isArray(stored)) {
        throw new Error("The configuration file holds no record");
      }
      const config = configFrom(stored);
      logger.debug("Config loaded from:", this.path);
      return config;
    } catch (error) {
      logger.error("Error loading config:", error);
      this.isFileBroken = true;
      return configFrom({});
    }
  }

  /** What couldn't be written goes along with the next change. */
  private change(edit: (config: AppConfig) => void): void {
    try {
      this.record ??= this.read();
      edit(this.record);
      this.save(this.record);
    } catch (error) {
      logger.error("Error saving config:", error);
      throw error;
    }
  }

  private save(config: AppConfig): void {
    mkdirSync(dirname(this.path), { recursive: true });
    if (this.isFileBroken) this.keepBrokenFile();
    config.updatedAt = isoNow();
    writeJsonAtomic(this.path, config);
    logger.debug("Config saved to:", this.path);
  }

  /** Beside every earlier one: whichever it is, only one of them may hold the salt. */
  private keepBrokenFile(): void {
    let copy = `${this.path}.bad`;
    for (let number = 2; existsSync(copy); number++) copy = `${this.path}.bad-${number}`;
    if (existsSync(this.path)) writeFileAtomic(copy, readFileSync(this.path));
    this.isFileBroken = false;
  }
}

/** What a file may hold: any field can be absent or null. */
type StoredConfig = {
  [Field in keyof AppConfig]?:
    | (AppConfig[Field] extends string ? string : Partial<AppConfig[Field]>)
    | null;
};

/** Takes what is stored, field by field, and the defaults for the rest. */
function configFrom({ onboarding, security, update, tours, ...rest }: StoredConfig): AppConfig {
  return {
    onboarding: {
      passwordSetup: onboarding?.passwordSetup ?? false,
      emailSignIn: onboarding?.emailSignIn ?? false,
      completed: onboarding?.completed ?? false,
      completedAt: onboarding?.completedAt,
      path: onboarding?.path ?? null,
    },
    security: { salt: security?.salt, keyRing: security?.keyRing },
    update: {
      previousAppVersion: update?.previousAppVersion ?? undefined,
      betaChannel: update?.betaChannel ?? false,
      metadataSyncCompleted: update?.metadataSyncCompleted ?? true,
    },
    tours: { completed: tours?.completed ?? {} },
    version: rest.version || "1.0.0",
    createdAt: rest.createdAt || isoNow(),
    updatedAt: rest.updatedAt || isoNow(),
  };
}
