/** The client of the macOS program, which keeps the password key itself, behind Touch ID or Face ID. */
import type { BiometricType } from "../../common/records/security";
import { logger } from "../app/log";
import {
  HardwareKeyClient,
  type HardwareKeyResult,
  type Sentences,
  says,
  saysExactly,
  sentenceFor,
  USER_CANCELLED,
} from "./hardware-key-client";

const FAILED = "Biometric authentication failed. Please use your master password.";

/** "-128" and "-25300" are the system's own codes for a dismissed prompt and a missing item. */
const SENTENCES: Sentences = [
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

export class MacHardwareKeyService extends HardwareKeyClient {
  protected readonly notFoundInDevelopment =
    "Sidecar not found in development. Set ZELVANTI_DEVICE_UNLOCK to the device-unlock program.";

  protected notFoundInstalled(path: string): string {
    return `Sidecar binary not found at ${path}. The sidecar app bundle may not be included in the app package.`;
  }

  storePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.handOver("setup", pdk, false, {
      done: "✅ PDK stored successfully in Secure Enclave Keychain (biometric-protected)",
      refused: "❌ Failed to store PDK:",
      failed: "❌ Error storing PDK via sidecar:",
    });
  }

  updatePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.handOver("update", pdk, false, {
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
    return sentenceFor(error, SENTENCES, FAILED);
  }

  private read(reason: string, biometricsOnly: boolean): Promise<HardwareKeyResult<Buffer>> {
    return this.ask(
      () => this.callSidecar({ action: "decrypt", reason, biometricsOnly }),
      (error) => this.parseSidecarError(error),
      {
        done: "✅ PDK retrieved successfully from Secure Enclave Keychain",
        refused: "❌ Failed to retrieve PDK:",
        failed: "❌ Error retrieving PDK via sidecar:",
      },
    );
  }
}
