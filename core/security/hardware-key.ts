/**
 * Reaches the password key through the device's own unlock: a small program beside the application
 * that gets one JSON request and gives one JSON answer, on macOS with Touch ID or Face ID, on
 * Windows with Windows Hello. Every failure becomes a sentence for the user.
 */
import { accessSync, constants, existsSync, readdirSync } from "node:fs";
import { dirname } from "node:path";
import type { BiometricType } from "../../common/records/security";
import { logger } from "../app/log";
import { type AppWindow, platform } from "../platform/platform";

export const SIDECAR_TIMEOUT_MS = 30_000;

/** The error that stands for a dismissed prompt, which is no failure. */
export const USER_CANCELLED = "USER_CANCELLED";

export interface HardwareKeyResult<Data = undefined> {
  success: boolean;
  data?: Data;
  error?: string;
}

export interface SidecarRequest {
  action: "setup" | "decrypt" | "update" | "biometric-type" | "check-enrollment";
  /** The password key, or on Windows what the program sealed it into. Never logged. */
  data?: string;
  reason?: string;
  biometricsOnly?: boolean;
}

export interface SidecarResponse {
  success: boolean;
  data?: string;
  error?: string;
}

type ReadPurpose = "login" | "password-reset";

/** What the first matching row of a table answers: the tests run on the error as it came. */
type Sentences = [matches: (error: string) => boolean, sentence: string][];

// --- what both systems share ---------------------------------------------------------------------

abstract class HardwareKeyClient {
  protected abstract readonly notFoundInDevelopment: string;
  protected abstract notFoundInstalled(path: string): string;

  /** Where the program is; fails when it isn't there or may not be run. */
  getSidecarPath(): string {
    const path = platform().deviceUnlock.programPath();
    if (path === null || !existsSync(path)) {
      if (path === null || !platform().application.isPackaged) {
        throw new Error(this.notFoundInDevelopment);
      }
      logger.error("❌ Sidecar path resolution failed:", describeSurroundings(path));
      throw new Error(this.notFoundInstalled(path));
    }
    if (!isExecutable(path)) {
      logger.error("❌ Sidecar binary exists but is not executable: ", path);
      throw new Error(`Sidecar binary is not executable at ${path}. Check file permissions.`);
    }
    return path;
  }

  async isAvailable(): Promise<boolean> {
    try {
      return existsSync(this.getSidecarPath());
    } catch (error) {
      logger.error("Error checking sidecar availability:", error);
      return false;
    }
  }

  /** Runs the program once. A request is always exactly one line. */
  async callSidecar(request: SidecarRequest): Promise<SidecarResponse> {
    const path = this.resolvePath();
    logger.debug("🔧 Spawning sidecar process: ", path);
    const outcome = await platform().deviceUnlock.run(
      path,
      JSON.stringify(request),
      SIDECAR_TIMEOUT_MS,
    );
    if (outcome.ended === "at-limit") throw new Error("Sidecar timeout after 30 seconds");
    if (outcome.ended === "not-started") {
      logger.error("❌ Failed to spawn sidecar process:", outcome.errorOutput, path);
      throw new Error(`Failed to spawn sidecar at ${path}: ${outcome.errorOutput}`);
    }
    const errorOutput = outcome.errorOutput.trim();
    if (errorOutput) logger.warn("⚠️ Sidecar stderr:", errorOutput);
    if (outcome.exitCode !== 0) {
      const message = `Sidecar process exited with code ${outcome.exitCode}. stderr: ${errorOutput || "none"}`;
      const { action } = request;
      logger.error(message, { path, action, exitCode: outcome.exitCode });
      throw new Error(message);
    }
    return parseResponse(outcome.output);
  }

  parseProcessError(error: unknown): string {
    const message = error instanceof Error ? error.message : "";
    if (message.includes("timeout")) return "Authentication timed out. Please try again.";
    if (message.includes("spawn") || message.includes("ENOENT")) {
      return "Hardware authentication unavailable.";
    }
    if (message.includes("exited with code")) return "Authentication failed. Please try again.";
    return "Hardware authentication unavailable.";
  }

  private resolvePath(): string {
    try {
      return this.getSidecarPath();
    } catch (error) {
      logger.error("❌ Failed to resolve sidecar path:", messageOf(error));
      throw new Error(`Sidecar path resolution failed: ${messageOf(error)}`);
    }
  }
}

/** The program's answer holds keys, so nothing of it goes into the error, not even a piece. */
function parseResponse(output: string): SidecarResponse {
  let parsed: unknown;
  try {
    parsed = JSON.parse(output.trim());
  } catch {
    throw new Error("Failed to parse sidecar response. Error: the answer is not one JSON value");
  }
  if (typeof parsed !== "object" || parsed === null) {
    throw new Error("Failed to parse sidecar response. Error: the answer is not a record");
  }
  return parsed as SidecarResponse;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** What support needs to see when an installed application lacks its program. */
function describeSurroundings(path: string): object {
  const { application, resources } = platform().application.folders;
  const folder = dirname(path);
  const found = existsSync(folder) ? readdirSync(folder) : "no such folder";
  return { resources, application, path, folder, found };
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

function sentenceFor(error: string | undefined, sentences: Sentences, otherwise: string): string {
  if (!error) return otherwise;
  if (error === "not available") {
    logger.debug("🔒 Sidecar operation failed (generic error - no details revealed)");
    return otherwise;
  }
  return sentences.find(([matches]) => matches(error))?.[1] ?? otherwise;
}

/** Matches in any letter case. */
const says =
  (...parts: string[]) =>
  (error: string) =>
    parts.some((part) => error.toLowerCase().includes(part));

/** Matches letter by letter. */
const saysExactly =
  (...parts: string[]) =>
  (error: string) =>
    parts.some((part) => error.includes(part));

// --- macOS ---------------------------------------------------------------------------------------

const MAC_FAILED = "Biometric authentication failed. Please use your master password.";

/** "-128" and "-25300" are the system's own codes for a dismissed prompt and a missing item. */
const MAC_SENTENCES: Sentences = [
  [saysExactly("-128"), USER_CANCELLED],
  [says("cancelled", "canceled"), USER_CANCELLED],
  [
    says("auth failed", "authentication failed"),
    "Biometric authentication failed. Please try again or use your master password.",
  ],
  [
    says("-25300", "not found", "errsecitemnotfound"),
    "Recovery key not found. Please use your master password.",
  ],
  [
    says("timeout", "timed out"),
    "Authentication timed out. Please try again or use your master password.",
  ],
  [
    says("not available"),
    "Biometric authentication not available. Please use your master password.",
  ],
];

/** On macOS the program itself keeps the password key. */
export class MacHardwareKeyService extends HardwareKeyClient {
  protected readonly notFoundInDevelopment =
    "Sidecar not found in development. Set ZELVANTI_DEVICE_UNLOCK to the device-unlock program.";

  protected notFoundInstalled(path: string): string {
    return `Sidecar binary not found at ${path}. The sidecar app bundle may not be included in the app package.`;
  }

  async storePDK(pdk: Uint8Array): Promise<HardwareKeyResult> {
    return this.hand("setup", pdk, {
      done: "✅ PDK stored successfully in Secure Enclave Keychain (biometric-protected)",
      refused: "❌ Failed to store PDK:",
      failed: "❌ Error storing PDK via sidecar:",
    });
  }

  async updatePDK(pdk: Uint8Array): Promise<HardwareKeyResult> {
    return this.hand("update", pdk, {
      done: "✅ PDK updated successfully in Secure Enclave Keychain",
      refused: "❌ Failed to update PDK:",
      failed: "❌ Error updating PDK via sidecar:",
    });
  }

  getPDKForLogin(_sealed: string | null, reason: string): Promise<HardwareKeyResult<Buffer>> {
    return this.read(reason, true);
  }

  getPDKForPasswordReset(
    _sealed: string | null,
    reason: string,
  ): Promise<HardwareKeyResult<Buffer>> {
    return this.read(reason, false);
  }

  async getBiometricType(): Promise<BiometricType> {
    try {
      logger.debug("🍎 MacHardwareKeyService: Calling sidecar for biometric type...");
      const answer = await this.callSidecar({ action: "biometric-type" });
      logger.debug("🍎 MacHardwareKeyService: Sidecar response:", answer);
      if (answer.success !== true || !answer.data) return null;
      const kind = answer.data.toLowerCase();
      return kind === "touchid" || kind === "faceid" ? kind : "none";
    } catch (error) {
      logger.error("❌ Error checking biometric type:", error);
      return null;
    }
  }

  parseSidecarError(error: string | undefined): string {
    return sentenceFor(error, MAC_SENTENCES, MAC_FAILED);
  }

  private async hand(
    action: "setup" | "update",
    pdk: Uint8Array,
    log: { done: string; refused: string; failed: string },
  ): Promise<HardwareKeyResult> {
    try {
      const answer = await this.callSidecar({ action, data: toBase64(pdk) });
      if (answer.success === true) {
        logger.debug(log.done);
        return { success: true };
      }
      logger.error(log.refused, answer.error);
      return { success: false, error: answer.error };
    } catch (error) {
      logger.error(log.failed, error);
      return { success: false, error: messageOf(error) };
    }
  }

  private async read(reason: string, biometricsOnly: boolean): Promise<HardwareKeyResult<Buffer>> {
    try {
      const answer = await this.callSidecar({ action: "decrypt", reason, biometricsOnly });
      if (answer.success === true && answer.data) {
        logger.debug("✅ PDK retrieved successfully from Secure Enclave Keychain");
        return { success: true, data: Buffer.from(answer.data, "base64") };
      }
      logger.error("❌ Failed to retrieve PDK:", answer.error);
      return { success: false, error: this.parseSidecarError(answer.error) };
    } catch (error) {
      logger.error("❌ Error retrieving PDK via sidecar:", error);
      return { success: false, error: this.parseProcessError(error) };
    }
  }
}

// --- Windows -------------------------------------------------------------------------------------

type EnrollmentStatus = "enrolled" | "not_enrolled" | "not_available";

/** Every row as sign-in says it and as a password reset says it, where there is no other way in. */
const WINDOWS_SENTENCES: [matches: Sentences[number][0], texts: Record<ReadPurpose, string>][] = [
  [
    // Only in small letters: the system writes other failures with a capital C.
    (error) => error === USER_CANCELLED || saysExactly("canceled", "cancelled")(error),
    { login: USER_CANCELLED, "password-reset": USER_CANCELLED },
  ],
  [
    says("auth failed", "authentication failed"),
    {
      login: "Windows Hello authentication failed. Please try again or use your master password.",
      "password-reset": "Windows Hello authentication failed. Please try again.",
    },
  ],
  [
    says("not found"),
    {
      login: "Recovery key not found. Please use your master password.",
      "password-reset": "Recovery key not found. Please contact support.",
    },
  ],
  [
    says("timeout", "timed out"),
    {
      login: "Authentication timed out. Please try again or use your master password.",
      "password-reset": "Authentication timed out. Please try again.",
    },
  ],
  [
    says("not available"),
    {
      login: "Windows Hello not available. Please use your master password.",
      "password-reset": "Windows Hello not available. Please set up Windows Hello first.",
    },
  ],
];

const WINDOWS_FAILED: Record<ReadPurpose, string> = {
  login: "Windows Hello authentication failed. Please use your master password.",
  "password-reset": "Windows Hello authentication failed. Please try again.",
};

const HELLO_MISSING: Record<Exclude<EnrollmentStatus, "enrolled">, Record<ReadPurpose, string>> = {
  not_enrolled: {
    login: "Windows Hello is not set up. Please set up Windows Hello first.",
    "password-reset":
      "Windows Hello is required to reset your password. Please set up Windows Hello (PIN or biometric) in Windows Settings > Accounts > Sign-in options. Contact support if you need assistance.",
  },
  not_available: {
    login: "Windows Hello is not available. Please use your master password.",
    "password-reset":
      "Windows Hello is not available on this device. Please ensure your device supports Windows Hello and it's enabled in Windows Settings > Accounts > Sign-in options. Contact support if you need assistance.",
  },
};

const WINDOWS_REASONS: Record<ReadPurpose, string> = {
  login: "Zelvanti is trying to sign in",
  "password-reset": "Zelvanti is trying to authenticate to verify device integrity.",
};

/** Long enough for the window to have given up its place before the prompt comes. */
const FOCUS_SETTLES_MS = 80;

/** On Windows the program seals the password key, and the credential store keeps the result. */
export class WindowsHardwareKeyService extends HardwareKeyClient {
  protected readonly notFoundInDevelopment =
    "Sidecar not found in development. Please build the Windows sidecar first.";

  protected notFoundInstalled(path: string): string {
    return `Sidecar executable not found at ${path}. The sidecar may not be included in the app package. Please check the packaging configuration.`;
  }

  async storePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.seal("setup", pdk, {
      done: "✅ PDK encrypted successfully with TPM key (encrypted blob ready for storage)",
      refused: "❌ Failed to encrypt PDK:",
      failed: "❌ Error encrypting PDK via sidecar:",
    });
  }

  async updatePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.seal("update", pdk, {
      done: "✅ PDK re-encrypted successfully with TPM key (new encrypted blob ready for storage)",
      refused: "❌ Failed to re-encrypt PDK:",
      failed: "❌ Error re-encrypting PDK via sidecar:",
    });
  }

  getPDKForLogin(sealed: string | null): Promise<HardwareKeyResult<Buffer>> {
    return this.read(sealed, "login");
  }

  getPDKForPasswordReset(sealed: string | null): Promise<HardwareKeyResult<Buffer>> {
    return this.read(sealed, "password-reset");
  }

  async checkEnrollmentStatus(): Promise<string> {
    try {
      const answer = await this.callSidecar({ action: "check-enrollment" });
      return (answer.success === true && answer.data) || "not_available";
    } catch (error) {
      logger.error("Error checking Windows Hello enrollment:", error);
      return "not_available";
    }
  }

  async getBiometricType(): Promise<BiometricType> {
    try {
      const answer = await this.callSidecar({ action: "biometric-type" });
      if (answer.success !== true || !answer.data) return null;
      return answer.data.toLowerCase() === "windowshello" ? "windowshello" : "none";
    } catch (error) {
      logger.error("❌ Error checking biometric type:", error);
      return null;
    }
  }

  parseSidecarError(error: string | undefined, purpose: ReadPurpose = "login"): string {
    const sentences = WINDOWS_SENTENCES.map(([matches, texts]): Sentences[number] => [
      matches,
      texts[purpose],
    ]);
    return sentenceFor(error, sentences, WINDOWS_FAILED[purpose]);
  }

  /** Keeps our window from covering the Windows Hello prompt while `action` runs. */
  async withHelloFocus<Result>(action: () => Promise<Result>): Promise<Result> {
    const window = platform()
      .windows.all()
      .find((open) => !open.isDestroyed());
    if (!window) return action();
    await ignoreFailure(window.setAlwaysOnTop(false));
    await platform().clock.sleep(FOCUS_SETTLES_MS);
    try {
      return await action();
    } finally {
      await bringBack(window);
    }
  }

  private async seal(
    action: "setup" | "update",
    pdk: Uint8Array,
    log: { done: string; refused: string; failed: string },
  ): Promise<HardwareKeyResult<string>> {
    try {
      const answer = await this.callSidecar({ action, data: toBase64(pdk) });
      if (answer.success === true && answer.data) {
        logger.info(log.done);
        return { success: true, data: answer.data };
      }
      logger.error(log.refused, answer.error);
      return { success: false, error: answer.error };
    } catch (error) {
      logger.error(log.failed, error);
      return { success: false, error: messageOf(error) };
    }
  }

  private async read(
    sealed: string | null,
    purpose: ReadPurpose,
  ): Promise<HardwareKeyResult<Buffer>> {
    if (!sealed) {
      const error = "Encrypted blob not found. Please set up Windows Hello first.";
      return { success: false, error };
    }
    const status = await this.checkEnrollmentStatus();
    if (status !== "enrolled") {
      const known = status === "not_enrolled" ? status : "not_available";
      return { success: false, error: HELLO_MISSING[known][purpose] };
    }
    try {
      const answer = await this.withHelloFocus(() =>
        this.callSidecar({
          action: "decrypt",
          data: sealed,
          reason: WINDOWS_REASONS[purpose],
          biometricsOnly: purpose === "login",
        }),
      );
      if (answer.success === true && answer.data) {
        logger.debug("✅ PDK decrypted successfully from TPM key");
        return { success: true, data: Buffer.from(answer.data, "base64") };
      }
      logger.error("❌ Failed to decrypt PDK:", answer.error);
      return { success: false, error: this.parseSidecarError(answer.error, purpose) };
    } catch (error) {
      logger.error("❌ Error decrypting PDK via sidecar:", error);
      return { success: false, error: this.parseProcessError(error) };
    }
  }
}

async function bringBack(window: AppWindow): Promise<void> {
  if (!window.isDestroyed()) await ignoreFailure(window.focus());
}

/** A window that is just closing must not spoil an unlock. */
async function ignoreFailure(step: Promise<void>): Promise<void> {
  try {
    await step;
  } catch {}
}

function toBase64(key: Uint8Array): string {
  return Buffer.from(key).toString("base64");
}

// --- the one in use ------------------------------------------------------------------------------

export class HardwareKeyService {
  private static instance: HardwareKeyService | null = null;

  private readonly clients = {
    darwin: new MacHardwareKeyService(),
    win32: new WindowsHardwareKeyService(),
  };

  static getInstance(): HardwareKeyService {
    HardwareKeyService.instance ??= new HardwareKeyService();
    return HardwareKeyService.instance;
  }

  private get client(): MacHardwareKeyService | WindowsHardwareKeyService {
    return this.clients[platform().application.osName];
  }

  isAvailable(): Promise<boolean> {
    return this.client.isAvailable();
  }

  /** On Windows the answer's data is the sealed key, which the caller keeps. */
  storePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string | undefined>> {
    return this.client.storePDK(pdk);
  }

  updatePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string | undefined>> {
    return this.client.updatePDK(pdk);
  }

  getPDKForLogin(sealed: string | null, reason: string): Promise<HardwareKeyResult<Buffer>> {
    return this.client.getPDKForLogin(sealed, reason);
  }

  getPDKForPasswordReset(
    sealed: string | null,
    reason: string,
  ): Promise<HardwareKeyResult<Buffer>> {
    return this.client.getPDKForPasswordReset(sealed, reason);
  }

  getBiometricType(): Promise<BiometricType> {
    return this.client.getBiometricType();
  }
}
