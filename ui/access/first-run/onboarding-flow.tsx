/** The first-run wizard: shows the step at hand in its frame and takes it further. */
import { type ReactNode, useState } from "react";
import type { OnboardingPath } from "../../../common/records/onboarding";
import { RestoreDiscoverStep } from "../restore/restore-discover-step";
import { RestoreFinishStep } from "../restore/restore-finish-step";
import { RestoreGoogleStep } from "../restore/restore-google-step";
import { RestorePasswordStep } from "../restore/restore-password-step";
import { AccountSetupStep } from "./account-setup-step";
import { MasterPasswordStep } from "./master-password-step";
import { OnboardingLayout } from "./onboarding-layout";
import { PathChoiceStep } from "./path-choice-step";
import { StepPage } from "./step-page";
import { WelcomeStep } from "./welcome-step";
import {
  choosePath,
  chooseVault,
  completeNewVault,
  completeRestore,
  createVault,
  goBackToWelcome,
  goToNextStep,
  leavePath,
  leaveRestoreAccount,
  sidebarSteps,
  startOver,
  startWizard,
  type Wizard,
} from "./wizard";

interface OnboardingFlowProps {
  onComplete(): void;
  /** Draws the last step on the way to a new vault. */
  importStep(step: { onFinish(): void; loading: boolean }): ReactNode;
  /** Where an earlier run stopped. */
  initialStepId?: string;
  initialPath?: OnboardingPath;
}

export function OnboardingFlow({
  onComplete,
  importStep,
  initialStepId = "welcome",
  initialPath = null,
}: OnboardingFlowProps) {
  const [wizard, setWizard] = useState(() => startWizard(initialPath, initialStepId));
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const goOn = async (action: Wizard | Promise<Wizard>) => {
    setLoading(true);
    setError(null);
    try {
      setWizard(await action);
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : String(failure));
    } finally {
      setLoading(false);
    }
  };

  const step = () => {
    const atWork = { loading, error };
    const next = () => goOn(goToNextStep(wizard));
    const leave = () => goOn(leavePath());
    const signOut = () => goOn(leaveRestoreAccount());
    const finish = (ending: Promise<void>) => goOn(ending.then(onComplete).then(() => wizard));
    switch (wizard.stepId) {
      case "welcome":
        return <WelcomeStep {...atWork} onSubmit={next} />;
      case "path-choice":
        return (
          <PathChoiceStep
            {...atWork}
            initialHighlight={wizard.previewPath}
            onSubmit={(path) => goOn(choosePath(path))}
            onBack={() => goOn(goBackToWelcome(wizard))}
            onPathPreview={(previewPath) => setWizard((old) => ({ ...old, previewPath }))}
          />
        );
      case "master-password":
        return (
          <MasterPasswordStep
            {...atWork}
            clearError={() => setError(null)}
            onSubmit={(password) => goOn(createVault(wizard, password))}
            onBack={leave}
          />
        );
      case "account-setup":
        return (
          <AccountSetupStep {...atWork} onSubmit={next} onStartOver={() => goOn(startOver())} />
        );
      case "import-statement":
        return (
          <StepPage title="Start with importing your Mutual Funds" error={error}>
            {importStep({ loading, onFinish: () => finish(completeNewVault()) })}
          </StepPage>
        );
      case "restore-setup":
        return (
          <RestoreGoogleStep
            {...atWork}
            onSubmit={({ email }) => goOn(goToNextStep({ ...wizard, restoreEmail: email }))}
            onBack={leave}
          />
        );
      case "restore-discover":
        return (
          <RestoreDiscoverStep
            {...atWork}
            email={wizard.restoreEmail}
            onSubmit={(vaults) => goOn(chooseVault(wizard, vaults))}
            onSignOut={signOut}
          />
        );
      case "restore-password":
        return (
          <RestorePasswordStep
            {...atWork}
            email={wizard.restoreEmail}
            vault={wizard.restoreVault}
            onSubmit={next}
            onSignOut={signOut}
          />
        );
      case "finish":
        return <RestoreFinishStep {...atWork} onSubmit={() => finish(completeRestore())} />;
    }
  };

  return <OnboardingLayout steps={sidebarSteps(wizard)}>{step()}</OnboardingLayout>;
}
