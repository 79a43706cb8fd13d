/** The first-run wizard: shows the step at hand in its frame and takes it further. */
import { useState } from "react";
import type { OnboardingPath } from "../../../common/records/onboarding";
import { RestoreStep } from "../restore/restore-step";
import { AccountSetupStep } from "./account-setup-step";
import { ImportStatementStep } from "./import-statement-step";
import { MasterPasswordStep } from "./master-password-step";
import { OnboardingLayout } from "./onboarding-layout";
import { PathChoiceStep } from "./path-choice-step";
import { WelcomeStep } from "./welcome-step";
import {
  choosePath,
  createVault,
  goBackToWelcome,
  goToNextStep,
  leavePath,
  sidebarSteps,
  startWizard,
  type Wizard,
} from "./wizard";

interface OnboardingFlowProps {
  onComplete(): void;
  /** Where an earlier run stopped. */
  initialStepId?: string;
  initialPath?: OnboardingPath;
}

export function OnboardingFlow({
  onComplete,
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
    switch (wizard.stepId) {
      case "welcome":
        return <WelcomeStep {...atWork} onSubmit={next} />;
      case "path-choice":
        return (
          <PathChoiceStep
            {...atWork}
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
        return <AccountSetupStep {...atWork} onSubmit={next} />;
      case "import-statement":
        return <ImportStatementStep {...atWork} onSubmit={async () => onComplete()} />;
      default:
        return <RestoreStep {...atWork} onBack={leave} />;
    }
  };

  return <OnboardingLayout steps={sidebarSteps(wizard)}>{step()}</OnboardingLayout>;
}
