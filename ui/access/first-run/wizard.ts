/**
 * The course of the first run: where the wizard stands, and what takes it further. The core keeps
 * its own record of the path and the steps done, from which an interrupted run goes on.
 */
import type { DiscoveredVault, OnboardingPath } from "../../../common/records/onboarding";
import { track } from "../../shell/analytics";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { securityService } from "../security-service";
import { onboardingService } from "./onboarding-service";
import {
  buildInitialStatuses,
  getOnboardingStepsForPath,
  type OnboardingStep,
  type OnboardingStepId,
  type OnboardingStepStatus,
} from "./steps";
import { masterPasswordSetupErrorMessage, WINDOWS_VAULT_SETUP_ERROR } from "./windows-vault";

export interface Wizard {
  path: OnboardingPath;
  stepId: OnboardingStepId;
  /** Whose steps the sidebar shows as long as no path is chosen. */
  previewPath: NonNullable<OnboardingPath>;
  /** The account that a vault is restored from, and the one found there. */
  restoreEmail?: string;
  restoreVault?: DiscoveredVault;
}

export interface SidebarStep extends OnboardingStep {
  status: OnboardingStepStatus;
}

export function startWizard(path: OnboardingPath, stepId: string): Wizard {
  const steps = getOnboardingStepsForPath(path);
  const { id } = steps.find(({ id }) => id === stepId) ?? steps[0]!;
  return { path, stepId: id, previewPath: "new" };
}

/** The visible steps; choosing the path is drawn as a part of the welcome. */
export function sidebarSteps({ path, stepId, previewPath }: Wizard): SidebarStep[] {
  const steps = getOnboardingStepsForPath(path ?? previewPath);
  const statuses = buildInitialStatuses(steps, stepId === "path-choice" ? "welcome" : stepId);
  return steps
    .filter(({ hideFromSidebar }) => !hideFromSidebar)
    .map((step) => ({ ...step, status: statuses.get(step.id) ?? "pending" }));
}

export function goToNextStep(wizard: Wizard): Wizard {
  const steps = getOnboardingStepsForPath(wizard.path);
  const current = steps.findIndex(({ id }) => id === wizard.stepId);
  return { ...wizard, stepId: steps[current + 1]?.id ?? wizard.stepId };
}

export function goBackToWelcome(wizard: Wizard): Wizard {
  return { ...wizard, stepId: "welcome", previewPath: "new" };
}

/** The new vault was given up for the one in Google Drive: the choice stands open again. */
export function startOver(): Wizard {
  return { ...startWizard(null, "path-choice"), previewPath: "restore" };
}

/** Of the vaults found, only the newest own one can be unlocked. */
export function chooseVault(wizard: Wizard, vaults: DiscoveredVault[]): Wizard {
  const selectable = vaults.filter(({ isSelectable }) => isSelectable);
  const restoreVault = selectable.find(({ isPreferred }) => isPreferred) ?? selectable[0];
  return goToNextStep({ ...wizard, restoreVault });
}

// What follows asks the core first. Where that fails, the error's message is for the user, and the
// wizard stays where it was.

export async function choosePath(path: NonNullable<OnboardingPath>): Promise<Wizard> {
  await savePath(path, "Failed to save setup choice");
  return goToNextStep(startWizard(path, "path-choice"));
}

/** Back from the first step of a path, where nothing has been made yet. */
export async function leavePath(): Promise<Wizard> {
  await savePath(null, "Failed to clear setup choice");
  return startWizard(null, "path-choice");
}

async function savePath(path: OnboardingPath, fallback: string): Promise<void> {
  const answer = await onboardingService.setPath(path).catch(() => null);
  if (!answer?.success) throw new Error(answer?.error || fallback);
}

export async function createVault(wizard: Wizard, password: string): Promise<Wizard> {
  const setupPassword = desktopBridge()?.api.onboarding?.setupPassword;
  if (!setupPassword) throw new Error("Not available outside desktop app.");
  if (await setupPassword(password).catch(() => false)) return goToNextStep(wizard);

  const error = masterPasswordSetupErrorMessage();
  const reason = error === WINDOWS_VAULT_SETUP_ERROR ? error : "unknown";
  track("onboarding_create_password_failed", { reason });
  throw new Error(error);
}

/** Nobody is kept out of Zelvanti by a failure here: the next start comes back to the last step. */
export async function completeNewVault(): Promise<void> {
  try {
    // The time spent here must not count as idle time once the frame is there.
    await securityService.updateActivity();
    await desktopBridge()?.api.onboarding?.markOnboardingComplete?.();
    logger.info("✅ Onboarding marked as complete");
  } catch (failure) {
    logger.error("Failed to mark onboarding complete:", failure);
  }
}

/** The core forgets the account that the vault was looked for with. */
export async function leaveRestoreAccount(): Promise<Wizard> {
  const onboarding = desktopBridge()?.api.onboarding;
  await onboarding?.restoreClearSession().catch(() => {
    throw new Error("Failed to sign out of restore setup");
  });
  return startWizard("restore", "restore-setup");
}

export async function completeRestore(): Promise<void> {
  const onboarding = desktopBridge()?.api.onboarding;
  const answer = await onboarding?.completeRestore().catch(() => null);
  if (!answer?.success) throw new Error(answer?.error || "Failed to continue");
}
