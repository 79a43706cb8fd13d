/** Leads through the reset of a forgotten master password, and ends it in the core when it is left. */
import Step from "@mui/material/Step";
import StepLabel from "@mui/material/StepLabel";
import Stepper from "@mui/material/Stepper";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type { PasswordResetAnswer } from "../../../common/records/security";
import { logger } from "../../shell/bridge/logger";
import { securityService } from "../security-service";
import { ClosingSessionOverlay } from "../unlock/closing-overlay";
import { StandaloneScreenLayout } from "../unlock/standalone-layout";
import { PasswordResetSuccess } from "./completion-step";
import { PasswordResetIntegrity } from "./integrity-step";
import { maskEmail } from "./masked-email";
import { PasswordResetNewPassword } from "./new-password-step";
import { PasswordResetVerifyEmail } from "./verify-email-step";

/**
 * Position in this list plus one is the step number, which counts from 1, so the Stepper below is
 * given step - 1. The heading and Stepper are drawn while step < STEPS.length: with four labels
 * that covers steps 1 to 3, and at step 4 the last step stands alone. A label added or removed
 * here therefore has to go together with the step === n branches below.
 */
const STEPS = ["Verify Device Integrity", "Verify Email", "Set New Password", "Complete"];

const CANCELING_PASSWORD_RESET_TITLE = "Canceling password reset";
const CLOSING_PASSWORD_RESET_TITLE = "Finishing password reset";

interface PasswordResetScreenProps {
  /** Of these two only one is called, and once, when the core has cleaned up. */
  onResetComplete(): void;
  onCancel(): void;
}

export function PasswordResetScreen({ onResetComplete, onCancel }: PasswordResetScreenProps) {
  const [step, setStep] = useState(1);
  const [account, setAccount] = useState({ email: "", provider: "" });
  const [answer, setAnswer] = useState<PasswordResetAnswer | null>(null);
  // Null keeps the overlay closed. Once set it isn't cleared again, so the overlay covers the
  // steps until the parent's callback takes the screen away.
  const [closingTitle, setClosingTitle] = useState<string | null>(null);
  // The initializer function gives one Ending for each mounted screen. It is changed in place,
  // which causes no render, so what must be seen goes through closingTitle instead.
  const [ending] = useState(() => new Ending());

  // The first way out wins. isLeaving is set before the await, so a second click, or a finish
  // after a cancel, returns before it can reach a callback. A cleanup that fails is logged inside
  // Ending and doesn't reject, so callBack runs then as well.
  const leave = async (title: string, callBack: () => void) => {
    if (ending.isLeaving) return;
    ending.isLeaving = true;
    // Step 4 may have started the cleanup early. If that is already over, no overlay flashes up;
    // if it is still running, the overlay shows while the next line waits for the same promise.
    if (!ending.isCleanedUp) setClosingTitle(title);
    await ending.cleanUp();
    callBack();
  };
  const cancel = () => leave(CANCELING_PASSWORD_RESET_TITLE, onCancel);
  const finish = () => leave(CLOSING_PASSWORD_RESET_TITLE, onResetComplete);

  return (
    <StandaloneScreenLayout>
      {step < STEPS.length && (
        <>
          <Typography variant="h2" component="h1" sx={{ textAlign: "center", mb: 3 }}>
            Reset Password
          </Typography>
          <Stepper activeStep={step - 1} alternativeLabel sx={{ mx: -2, mb: 4 }}>
            {STEPS.map((label) => (
              <Step key={label}>
                <StepLabel>{label}</StepLabel>
              </Step>
            ))}
          </Stepper>
        </>
      )}
      {step === 1 && (
        <PasswordResetIntegrity
          onVerified={(email, provider) => {
            setAccount({ email, provider });
            setStep(2);
          }}
          onBack={cancel}
        />
      )}
      {step === 2 && (
        <PasswordResetVerifyEmail
          provider={account.provider}
          maskedPrimaryEmail={maskEmail(account.email)}
          onVerified={() => setStep(3)}
          onBack={cancel}
        />
      )}
      {step === 3 && (
        <PasswordResetNewPassword
          onSuccess={(answer) => {
            // Set together with the step in one handler, so React renders both at once and step 4
            // finds its answer there.
            setAnswer(answer);
            setStep(4);
          }}
          onBack={cancel}
          replyEmail={account.email}
        />
      )}
      {step === 4 && answer && (
        <PasswordResetSuccess
          resetResult={answer}
          onComplete={finish}
          onCancel={cancel}
          onStartCleanup={() => void ending.cleanUp()}
        />
      )}
      <ClosingSessionOverlay open={closingTitle !== null} title={closingTitle ?? undefined} />
    </StandaloneScreenLayout>
  );
}

/** However it is left and however often that is asked for, the core cleans up once. */
class Ending {
  isLeaving = false;
  /**
   * True once the attempt is over, whether it succeeded or failed.
   */
  isCleanedUp = false;
  private cleaningUp: Promise<void> | undefined;

  cleanUp(): Promise<void> {
    // The promise is stored before the core has replied, so calls that overlap share one cleanup.
    // A failed attempt resolves too and stays stored, which means it isn't tried again.
    this.cleaningUp ??= this.start();
    return this.cleaningUp;
  }

  private async start(): Promise<void> {
    try {
      await securityService.cleanupPasswordResetSession();
      logger.debug("Password reset flow cleaned up");
    } catch (error) {
      logger.error("Error cleaning up password reset flow:", error);
    }
    // Stands after the try block so that both outcomes reach it.
    this.isCleanedUp = true;
  }
}
