/** Stands where a vault from Google Drive will be taken over to this computer. */
import Button from "@mui/material/Button";
import { StepPage } from "../first-run/step-page";
import type { OnboardingStepProps } from "../first-run/step-props";

export function RestoreStep({ onBack, loading, error }: Omit<OnboardingStepProps, "onSubmit">) {
  return (
    <StepPage
      title="Use your existing Zelvanti"
      subhead="Using your existing Zelvanti on this device comes with a later version."
      error={error}
    >
      <Button variant="outlined" size="large" disabled={loading} onClick={onBack}>
        Back
      </Button>
    </StepPage>
  );
}
