/** The end of the first run, and the door to Zelvanti itself. */
import Button from "@mui/material/Button";
import { track } from "../../shell/analytics";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { MinimalistIcon } from "../../shell/icons";
import { securityService } from "../security-service";
import { StepPage } from "./step-page";
import type { OnboardingStepProps } from "./step-props";

export function ImportStatementStep({ onSubmit, loading, error }: OnboardingStepProps) {
  const finish = async () => {
    track("onboarding_go_to_zelvanti");
    try {
      // The time spent here must not count as idle time once the frame is there.
      await securityService.updateActivity();
      await desktopBridge()?.api.onboarding?.markOnboardingComplete?.();
      logger.info("✅ Onboarding marked as complete");
    } catch (failure) {
      logger.error("Failed to mark onboarding complete:", failure);
    }
    await onSubmit();
  };
  return (
    <StepPage
      title="Your Zelvanti is ready"
      subhead="You can import your mutual funds once you are in Zelvanti."
      error={error}
    >
      <Button
        variant="contained"
        size="large"
        disabled={loading}
        onClick={finish}
        endIcon={<MinimalistIcon name="arrow-right" size="base" />}
      >
        Go to Zelvanti
      </Button>
    </StepPage>
  );
}
