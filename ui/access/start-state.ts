/** What the window finds when it starts: a vault to unlock, one already open, or a first run to go on with. */
import type { OnboardingPath, OnboardingStep } from "../../common/records/onboarding";
import type { BiometricType } from "../../common/records/security";
import { logger } from "../shell/bridge/logger";
import { onboardingService } from "./first-run/onboarding-service";
import { securityService } from "./security-service";

/** Where the first-run wizard takes up again. */
type ResumeStep =
  "welcome" | "master-password" | "account-setup" | "import-statement" | "restore-setup" | "finish";

interface StartState {
  isOnboardingComplete: boolean;
  isSignedIn: boolean;
  /** A new vault has its password already: the wizard goes on once it is unlocked. */
  isLoginRequiredFirst: boolean;
  resumeStep: ResumeStep;
  path: OnboardingPath;
  /** What the device unlocks with; undefined when the login screen has to find that out by itself. */
  biometricType: BiometricType | undefined;
}

/** Nearly every device has answered by then, and the login screen has all its buttons at once. */
const DEVICE_LIMIT_MS = 1000;

export const FRESH_START: StartState = {
  isOnboardingComplete: false,
  isSignedIn: false,
  isLoginRequiredFirst: false,
  resumeStep: "welcome",
  path: null,
  biometricType: null,
};

export async function readStartState(): Promise<StartState> {
  try {
    if (await onboardingService.checkStatus()) {
      return { ...FRESH_START, isOnboardingComplete: true, ...(await readSession()) };
    }
    const step = await onboardingService.getStep();
    const path = (await onboardingService.getPath()) ?? (step === "password" ? null : "new");
    const isLoginRequiredFirst = path === "new" && step !== "password";
    return {
      ...FRESH_START,
      path,
      resumeStep: resumeStepFor(path, step),
      isLoginRequiredFirst,
      ...(isLoginRequiredFirst && (await readSession())),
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

async function readSession(): Promise<Pick<StartState, "isSignedIn" | "biometricType">> {
  const isSignedIn = await securityService.checkAuth();
  if (isSignedIn) return { isSignedIn, biometricType: null };
  // The password does as well, so a device that says nothing keeps nobody from it.
  const patience = new Promise<undefined>((resolve) => setTimeout(resolve, DEVICE_LIMIT_MS));
  return { isSignedIn, biometricType: await Promise.race([readBiometricType(), patience]) };
}

export async function readBiometricType(): Promise<BiometricType> {
  try {
    const type = await securityService.getBiometricType();
    return type && type !== "none" ? type : null;
  } catch (error) {
    logger.error("Error pre-checking biometric availability:", error);
    return null;
  }
}
