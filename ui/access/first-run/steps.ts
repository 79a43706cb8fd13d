/** The steps of the first run, by the path that the household takes, and how far along each one is. */
import type { OnboardingPath } from "../../../common/records/onboarding";

export type OnboardingStepId =
  | "welcome"
  | "path-choice"
  | "master-password"
  | "account-setup"
  | "import-statement"
  | "restore-setup"
  | "restore-discover"
  | "restore-password"
  | "finish";

export type OnboardingStepStatus = "pending" | "active" | "completed";

export interface OnboardingStep {
  id: OnboardingStepId;
  name: string;
  /** Counts as a part of the step before it. */
  hideFromSidebar?: true;
}

const BEFORE_ANY_PATH: OnboardingStep[] = [
  { id: "welcome", name: "Welcome" },
  { id: "path-choice", name: "Welcome", hideFromSidebar: true },
];

const STEPS: Record<NonNullable<OnboardingPath>, OnboardingStep[]> = {
  new: [
    ...BEFORE_ANY_PATH,
    { id: "master-password", name: "Master Password" },
    { id: "account-setup", name: "Account Setup" },
    { id: "import-statement", name: "Import Investments" },
    { id: "finish", name: "Finish" },
  ],
  restore: [
    ...BEFORE_ANY_PATH,
    { id: "restore-setup", name: "Sign in to Drive" },
    { id: "restore-discover", name: "Find your Zelvanti" },
    { id: "restore-password", name: "Master Password" },
    { id: "finish", name: "Finish" },
  ],
};

export function getOnboardingStepsForPath(path: OnboardingPath): OnboardingStep[] {
  return path ? STEPS[path] : BEFORE_ANY_PATH;
}

/** Everything before the current step is done. An unknown step counts as the first one. */
export function buildInitialStatuses(
  steps: readonly OnboardingStep[],
  currentId: string,
): Map<OnboardingStepId, OnboardingStepStatus> {
  const current = Math.max(
    0,
    steps.findIndex(({ id }) => id === currentId),
  );
  return new Map(
    steps.map(({ id }, index) => {
      if (index === current) return [id, "active"];
      return [id, index < current ? "completed" : "pending"];
    }),
  );
}
