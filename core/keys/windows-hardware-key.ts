/**
 * The client of the Windows program, which seals the password key with a key that only Windows Hello
 * unlocks. What it answers is kept in the credential store and handed back to read the key.
 */
import type { BiometricType } from "../../common/records/security";
import { logger } from "../app/log";
import { type AppWindow, platform } from "../platform/platform";
import {
  HardwareKeyClient,
  type HardwareKeyResult,
  type Sentences,
  says,
  saysExactly,
  sentenceFor,
  USER_CANCELLED,
} from "./hardware-key-client";

/** A password reset has no master password to fall back to, so it words most failures otherwise. */
type ReadPurpose = "login" | "password-reset";

type EnrollmentStatus = "enrolled" | "not_enrolled" | "not_available";

/** Every row as sign-in says it and as a password reset says it, where there is no other way in. */
const SENTENCES: [matches: Sentences[number][0], texts: Record<ReadPurpose, string>][] = [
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

const FAILED: Record<ReadPurpose, string> = {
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

const REASONS: Record<ReadPurpose, string> = {
  login: "Zelvanti is trying to sign in",
  "password-reset": "Zelvanti is trying to authenticate to verify device integrity.",
};

/** Long enough for the window to have given up its place before the prompt comes. */
const FOCUS_SETTLES_MS = 80;

export class WindowsHardwareKeyService extends HardwareKeyClient {
  protected readonly notFoundInDevelopment =
    "Sidecar not found in development. Please build the Windows sidecar first.";

  protected notFoundInstalled(path: string): string {
    return `Sidecar executable not found at ${path}. The sidecar may not be included in the app package. Please check the packaging configuration.`;
  }

  storePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.handOver("setup", pdk, true, {
      done: "✅ PDK encrypted successfully with TPM key (encrypted blob ready for storage)",
      refused: "❌ Failed to encrypt PDK:",
      failed: "❌ Error encrypting PDK via sidecar:",
    });
  }

  updatePDK(pdk: Uint8Array): Promise<HardwareKeyResult<string>> {
    return this.handOver("update", pdk, true, {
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
    const sentences = SENTENCES.map(([matches, texts]): Sentences[number] => [
      matches,
      texts[purpose],
    ]);
    return sentenceFor(error, sentences, FAILED[purpose]);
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
    const request = {
      action: "decrypt",
      data: sealed,
      reason: REASONS[purpose],
      biometricsOnly: purpose === "login",
    } as const;
    return this.ask(
      () => this.withHelloFocus(() => this.callSidecar(request)),
      (error) => this.parseSidecarError(error, purpose),
      {
        done: "✅ PDK decrypted successfully from TPM key",
        refused: "❌ Failed to decrypt PDK:",
        failed: "❌ Error decrypting PDK via sidecar:",
      },
    );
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
