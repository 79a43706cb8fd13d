/**
 * What the clients of both systems' device-unlock programs share: a program gets one JSON request and
 * gives one JSON answer, and every failure becomes a sentence for the user.
 */
import { accessSync, constants, existsSync, readdirSync } from "node:fs";
import { dirname } from "node:path";
import { logger } from "../app/log";
import { messageOf } from "../app/refusal";
import { platform } from "../platform/platform";

const SIDECAR_TIMEOUT_MS = 30_000;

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

/** What the first matching row of a table answers: the tests run on the error as it came. */
export type Sentences = [matches: (error: string) => boolean, sentence: string][];

/** What the log says of handing a key over or reading one. */
interface LogTexts {
  done: string;
  refused: string;
  failed: string;
}

export abstract class HardwareKeyClient {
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
      this.getSidecarPath();
      return true;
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
      request.action !== "setup" && request.action !== "update",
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

  /** Gives the program a password key; `answersKey` says whether it answers the key sealed. */
  protected async handOver(
    action: "setup" | "update",
    pdk: Uint8Array,
    answersKey: boolean,
    log: LogTexts,
  ): Promise<HardwareKeyResult<string>> {
    try {
      const data = Buffer.from(pdk).toString("base64");
      const answer = await this.callSidecar({ action, data });
      if (answer.success === true && (answer.data || !answersKey)) {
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

  /** Asks for the password key; the system's prompt comes up. */
  protected async ask(
    run: () => Promise<SidecarResponse>,
    explain: (error: string | undefined) => string,
    log: LogTexts,
  ): Promise<HardwareKeyResult<Buffer>> {
    try {
      const answer = await run();
      if (answer.success === true && answer.data) {
        logger.debug(log.done);
        return { success: true, data: Buffer.from(answer.data, "base64") };
      }
      logger.error(log.refused, answer.error);
      return { success: false, error: explain(answer.error) };
    } catch (error) {
      logger.error(log.failed, error);
      return { success: false, error: this.parseProcessError(error) };
    }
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

/** The sentence of the first row that matches; `otherwise` also for an error that says nothing. */
export function sentenceFor(
  error: string | undefined,
  sentences: Sentences,
  otherwise: string,
): string {
  if (!error) return otherwise;
  if (error === "not available") {
    logger.debug("🔒 Sidecar operation failed (generic error - no details revealed)");
    return otherwise;
  }
  return sentences.find(([matches]) => matches(error))?.[1] ?? otherwise;
}

/** Matches in any letter case. */
export const says =
  (...parts: string[]) =>
  (error: string) =>
    parts.some((part) => error.toLowerCase().includes(part));

/** Matches letter by letter. */
export const saysExactly =
  (...parts: string[]) =>
  (error: string) =>
    parts.some((part) => error.includes(part));
