/** Has the device unlock the vault's keys, and finds out whose account the vault belongs to. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { securityService } from "../security-service";
import {
  classifyIntegrityFailureReason,
  trackPasswordResetIntegrityFailed,
  trackPasswordResetIntegritySucceeded,
} from "./reset-events";
import { StepButtons, StepError, StepHead } from "./step-parts";

const ONLY_GOOGLE =
  "Password reset is currently only supported for Google accounts. Please contact support.";
const KEYS_MISSING =
  "Device integrity verification failed. Recovery keys are missing or corrupted.";
/** The device's prompt would come up before anybody has read what it is for. */
const TIME_TO_READ_MS = 1000;
/**
 * How long the confirmation stays on screen before onVerified replaces the step.
 */
const TIME_TO_SEE_MS = 500;

interface PasswordResetIntegrityProps {
  onVerified(email: string, provider: string): void;
  onBack?(): void;
}

/**
 * It never rejects, so a failure of the Promise.all in check can only come from the other promise.
 */
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * One check moves through three views: busy, then either verified, which leads on by itself, or an
 * error with a Retry.
 */
export function PasswordResetIntegrity({ onVerified, onBack }: PasswordResetIntegrityProps) {
  // It starts as true so that the first render already shows the spinner, before the effect has
  // called check.
  const [isBusy, setBusy] = useState(true);
  const [isVerified, setVerified] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const latest = useLatestAnswer();

  // Each failure of the check ends here, so the event, the text and the end of the spinner can't
  // come apart. The reason is for the event only and is not shown.
  const fail = (text: string, reason: string) => {
    trackPasswordResetIntegrityFailed(reason);
    setError(text);
    setBusy(false);
  };

  // prepare is work that must be over before the device is asked. The first check passes the
  // cleanup of an earlier session, and Retry passes a resolved promise, so it skips the cleanup
  // but still leaves the time to read.
  const check = (prepare: Promise<unknown>) => {
    setBusy(true);
    setError(null);
    // It is handed over below for success and for failure alike, so a cleanup that fails doesn't
    // keep the check from running.
    const ask = () =>
      latest.ask(
        securityService.validateRecoveryKeysAndFetchEmail(),
        (answer) => {
          // The default lets toLowerCase run when no provider came, and the empty name is then
          // refused as unsupported.
          const { canReset, primaryEmail, provider = "" } = answer;
          // Both are needed: without an address there is nothing to pass to onVerified, even if
          // canReset is true.
          if (!canReset || !primaryEmail) {
            return fail(answer.error || KEYS_MISSING, classifyIntegrityFailureReason(answer));
          }
          // Case is ignored, so "Gmail" passes. This comes after the keys, so an answer that fails
          // on both counts reports the keys.
          if (provider.toLowerCase() !== "gmail") return fail(ONLY_GOOGLE, "provider_unsupported");
          trackPasswordResetIntegritySucceeded();
          // The spinner has to go before the confirmation comes, as the two are shown by separate
          // flags in the same region.
          setBusy(false);
          setVerified(true);
          latest.ask(
            wait(TIME_TO_SEE_MS),
            () => onVerified(primaryEmail, provider),
            () => {},
          );
        },
        (failure) => {
          logger.error("Device integrity verification error:", failure);
          fail("Failed to verify device integrity. Please try again.", "unknown");
        },
      );
    // The two run side by side, so the time isn't added up: a cleanup of 300 ms leads to the
    // question after 1000 ms, and one of 1800 ms after 1800 ms.
    latest.ask(Promise.all([wait(TIME_TO_READ_MS), prepare]), ask, ask);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the step is shown
  useEffect(() => {
    // An earlier reset may have been left in the middle, with the vault still open.
    check(securityService.cleanupPasswordResetSession());
  }, []);

  return (
    <>
      <StepHead icon="shield" hasFailed={error !== null} />
      <Box aria-live="polite">
        {isBusy && (
          <Box sx={{ display: "grid", justifyItems: "center", gap: 2 }}>
            <CircularProgress size={32} aria-hidden />
            <Typography>Verifying device integrity...</Typography>
          </Box>
        )}
        {isVerified && (
          <Typography sx={{ textAlign: "center", color: "success.dark" }}>
            Device integrity verified. Proceeding...
          </Typography>
        )}
      </Box>
      {error && (
        <>
          <StepError>{error}</StepError>
          <StepButtons onCancel={onBack}>
            <Button
              autoFocus
              variant="contained"
              size="large"
              onClick={() => check(Promise.resolve())}
            >
              Retry
            </Button>
          </StepButtons>
        </>
      )}
    </>
  );
}
