/** What the window finds when it starts: a vault to unlock, one already open, or a first run to go on with. */
import type { BridgeApi } from "../../common/bridge/desktop-bridge";
import type { OnboardingPath, OnboardingStep } from "../../common/records/onboarding";
import type { BiometricType } from "../../common/records/security";
import { desktopBridge } from "./bridge/desktop-shell";
import { logger } from "./bridge/logger";

/** Where the first-run wizard takes up again. */
export type ResumeStep =
  "welcome" | "master-password" | "account-setup" | "import-statement" | "restore-setup" | "finish";

export interface StartState {
  isOnboardingComplete: boolean;
  isSignedIn: boolean;
  /** A new vault has its password already: the wizard goes on once it is unlocked. */
  isLoginRequiredFirst: boolean;
  resumeStep: ResumeStep;
  path: OnboardingPath;
  /** What the device unlocks with, as far as it is known before the login screen shows. */
  biometricType: BiometricType;
}

export const FRESH_START: StartState = {
  isOnboardingComplete: false,
  isSignedIn: false,
  isLoginRequiredFirst: false,
  resumeStep: "welcome",
  path: null,
  biometricType: null,
};

export async function readStartState(): Promise<StartState> {
  const api = desktopBridge()?.api;
  if (!api) return FRESH_START;
  const { onboarding, security } = api;
  try {
    if (await onboarding.checkStatus()) {
      return { ...FRESH_START, isOnboardingComplete: true, ...(await readSession(security)) };
    }
    const step = await onboarding.getStep();
    const path = (await onboarding.getPath()) ?? (step === "password" ? null : "new");
    const isLoginRequiredFirst = path === "new" && step !== "password";
    return {
      ...FRESH_START,
      path,
      resumeStep: resumeStepFor(path, step),
      isLoginRequiredFirst,
      ...(isLoginRequiredFirst && (await readSession(security))),
    };
  } catch (error) {
    logger.error("Failed to check app state:", error);
    return FRESH_START;
  }
}

export function resumeStepFor(path: OnboardingPath, step: OnboardingStep): ResumeStep {
  if (path === "restore") return step === "done" ? "finish" : "restore-setup";
  if (path === null) return "welcome";
  const steps = {
    password: "master-password",
    email: "account-setup",
    done: "import-statement",
  } as const;
  return steps[step];
}

type Security = BridgeApi["security"];

async function readSession(
  security: Security,
): Promise<Pick<StartState, "isSignedIn" | "biometricType">> {
  const isSignedIn = await security.checkAuth();
  return { isSignedIn, biometricType: isSignedIn ? null : await readBiometricType(security) };
}

async function readBiometricType(security: Security): Promise<BiometricType> {
  try {
    const type = await security.getBiometricType();
    return type && type !== "none" ? type : null;
  } catch (error) {
    logger.error("Error pre-checking biometric availability:", error);
    return null;
  }
}
