/** Makes this computer the vault's only writer, and then takes the new master password. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Typography from "@mui/material/Typography";
import { type SubmitEvent, useEffect, useState } from "react";
import {
  DRIVE_UNREACHABLE,
  type PasswordResetAnswer,
  type SyncLockAttempt,
} from "../../../common/records/security";
import { logger } from "../../shell/bridge/logger";
import { getAppVersion, getDbSchemaVersion } from "../../shell/bridge/readers";
import { PasswordField } from "../../shell/fields/password-field";
import { useFocusAfter } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { openContactSupport } from "../../shell/links";
import { messageOf } from "../../shell/message-of";
import { useSecurePassword } from "../../shell/secure-password";
import { driveFailureText } from "../../shell/status/backup-status";
import { supportBodyAbout } from "../../shell/support/support-body";
import { AnimatedEllipsisText } from "../animated-ellipsis";
import { PASSWORD_MIN_LENGTH } from "../password-length";
import { securityService } from "../security-service";
import {
  classifySubmitFailureReason,
  trackPasswordResetLockAcquireFailed,
  trackPasswordResetSubmitFailed,
  trackPasswordResetSubmitSucceeded,
} from "./reset-events";
import { StepButtons, StepError, StepHead } from "./step-parts";

const PREP_CONNECTING = "Connecting to Google Drive";

interface PasswordResetNewPasswordProps {
  onSuccess(answer: PasswordResetAnswer): void;
  onBack?(): void;
  /** The account's profile, which support would answer to, can't be read before somebody signs in. */
  replyEmail: string;
}

/**
 * The tag decides what else is there: a holder only when blocked, and a message at most when
 * offline or failed. Reading either one needs the tag or an "in" check first.
 */
type LockState =
  | { is: "connecting" | "ready" }
  | { is: "offline" | "failed"; message?: string }
  | { is: "blocked"; holder: string };

/**
 * The form exists only once the lock is ready, so no password can be entered or sent before that.
 * Every other state is a screen of its own with a way to retry, to leave or to get help, apart
 * from connecting, which just waits.
 */
export function PasswordResetNewPassword(props: PasswordResetNewPasswordProps) {
  const { onSuccess, onBack, replyEmail } = props;
  const { lock, connect, forget } = useLock();
  // Without onBack this stays undefined, so StepButtons is given no cancel handler, not one that
  // does nothing. Otherwise the lock request is dropped first and the parent told second.
  const leave =
    onBack &&
    (() => {
      forget();
      onBack();
    });
  // One element serves the blocked and offline screens and the one with a message. Its click runs
  // the same connect as the first attempt.
  const tryAgain = (
    <StepButtons onCancel={leave}>
      <Button autoFocus variant="contained" size="large" onClick={connect}>
        Try again
      </Button>
    </StepButtons>
  );
  // A message from the core goes before the fixed screens, whether the state is offline or failed.
  // An empty or absent one falls through to the switch. The "in" check is what lets the type show
  // a message at all.
  if ("message" in lock && lock.message) {
    return (
      <>
        <StepHead icon="alert-triangle">{driveFailureText(lock.message)}</StepHead>
        {tryAgain}
      </>
    );
  }
  // Each state of LockState has a case and there is no default, so a new state must be given a
  // screen here or nothing is rendered for it.
  switch (lock.is) {
    case "connecting":
      return (
        <>
          <StepHead icon="lock" />
          <Box sx={notice} aria-live="polite">
            <AnimatedEllipsisText sx={{ fontSize: "body1.fontSize", pl: "1.25em" }}>
              {PREP_CONNECTING}
            </AnimatedEllipsisText>
            <Typography variant="body2" sx={{ mt: 0.5 }}>
              This usually takes a few seconds.
            </Typography>
          </Box>
        </>
      );
    // The form is mounted anew on reaching this state, so it starts with its own fresh state.
    case "ready":
      return (
        <>
          <StepHead icon="lock" title="Set New Password">
            Enter a new master password. This will be used to encrypt your data going forward.
          </StepHead>
          <NewPasswordForm onSuccess={onSuccess} onBack={leave} />
        </>
      );
    case "blocked":
      return (
        <>
          <StepHead icon="lock">
            <Paragraph>
              It looks like you’re signed in on <strong>{lock.holder}</strong>. Only one device can
              add or edit at a time.
            </Paragraph>
            <Paragraph>
              If you want to make changes here, close Zelvanti on that device, then click Try again.
            </Paragraph>
          </StepHead>
          {tryAgain}
        </>
      );
    // Reached only without a message, since one would have been shown above.
    case "offline":
      return (
        <>
          <StepHead icon="wifi-off">{DRIVE_UNREACHABLE}</StepHead>
          {tryAgain}
        </>
      );
    // This is left for a request that threw, or a refusal that gave no message. It is the one
    // refusal that offers support in place of Try again.
    case "failed":
      return (
        <>
          <StepHead icon="alert-triangle" hasFailed>
            Zelvanti ran into a problem on this device. Your password has not been changed. Please
            contact support for help.
          </StepHead>
          <StepButtons onCancel={leave}>
            <Button
              autoFocus
              variant="contained"
              size="large"
              startIcon={<MinimalistIcon name="message-square-text" size="sm" />}
              onClick={() => contactSupport(replyEmail)}
            >
              Contact support
            </Button>
          </StepButtons>
        </>
      );
  }
}

/**
 * It asks for the lock once on mounting and again at each connect. The state goes from connecting
 * to ready or to one of the refusals, and only connect leads back.
 */
function useLock() {
  const [lock, setLock] = useState<LockState>({ is: "connecting" });
  const latest = useLatestAnswer();
  // The type leaves out connecting and ready, so only real refusals can be tracked. The tag itself
  // is the reason sent with the event.
  const refuse = (state: Exclude<LockState, { is: "connecting" | "ready" }>) => {
    trackPasswordResetLockAcquireFailed(state.is);
    setLock(state);
  };
  const connect = () => {
    // Going back to connecting takes the Try again button off the screen, so it can't be clicked
    // twice for one attempt.
    setLock({ is: "connecting" });
    latest.ask(
      securityService.acquireSyncLock(),
      (answer) => {
        // Ready is looked at first, so a reason is read only from an answer that refused.
        if (answer.ready) return setLock({ is: "ready" });
        // The wizard is being left.
        if (answer.reason !== "cancelled") refuse(describeRefusal(answer));
      },
      (failure) => {
        logger.error("PasswordResetNewPassword: acquireSyncLock failed", failure);
        // No message is set here, which leads to the support screen and leaves the details to the
        // log.
        refuse({ is: "failed" });
      },
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the step is shown
  useEffect(connect, []);
  return { lock, connect, forget: latest.drop };
}

/**
 * It turns the core's answer into a state that can be shown. Anything that is neither offline nor
 * blocked by a named device counts as failed, and the message goes along in both remaining cases.
 */
function describeRefusal({ reason, holderDeviceName, message }: SyncLockAttempt) {
  const holder = holderDeviceName?.trim();
  // The blocked screen names the device, so a blank name won't do: " Laptop " gives the holder
  // "Laptop", but "  " is trimmed to nothing and the answer becomes failed.
  if (reason === "blocked" && holder) return { is: "blocked", holder } as const;
  return { is: reason === "offline" ? "offline" : "failed", message } as const;
}

async function contactSupport(replyEmail: string): Promise<void> {
  // Both versions are read side by side and awaited first, because the body that opens with the
  // form already contains them.
  const [appVersion, schemaVersion] = await Promise.all([getAppVersion(), getDbSchemaVersion()]);
  openContactSupport({
    source: "password_reset_lock_failed",
    category: "Something isn't working",
    initialSubject: "Zelvanti couldn't finish password reset",
    initialBody: buildLockFailedSupportBody(appVersion, schemaVersion),
    bodyAutoFocus: "start",
    replyEmail,
  });
}

export function buildLockFailedSupportBody(appVersion: string, schemaVersion?: number | null) {
  // The loose comparison catches null and undefined but keeps 0. App version 1.2.0 with schema 7
  // ends in "App v1.2.0, local schema v7.", and without a schema in "App v1.2.0."
  const schema = schemaVersion == null ? "" : `, local schema v${schemaVersion}`;
  return supportBodyAbout(
    "Zelvanti couldn't finish connecting to this vault during password reset." +
      ` No password was changed. App v${appVersion}${schema}.`,
  );
}

/**
 * Both passwords live only in this form. The parent gets the answer of the reset, not the
 * password.
 */
function NewPasswordForm({
  onSuccess,
  onBack,
}: Pick<PasswordResetNewPasswordProps, "onSuccess" | "onBack">) {
  const { password, setPassword, clearPassword } = useSecurePassword();
  // A second holder of its own, so each field is set and cleared separately and the two can be
  // compared.
  const confirmation = useSecurePassword();
  const [isSubmitting, setSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The hook follows isSubmitting because the fields are disabled during that time, and a disabled
  // field can't keep the focus.
  const passwordField = useFocusAfter<HTMLInputElement>(isSubmitting);

  const isLongEnough = password.length >= PASSWORD_MIN_LENGTH;
  const isConfirmed = confirmation.password === password;
  // The button and submit share this one condition, while the fields use its two halves to say
  // which one isn't met. Those hints wait until something has been typed.
  const isAllowed = isLongEnough && isConfirmed;

  const submit = async (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The handler checks again what already disables the button, so it doesn't depend on the
    // button to keep out a short password or a second request.
    if (!isAllowed || isSubmitting) return;
    setSubmitting(true);
    setError(null);
    try {
      const answer = await securityService.resetPassword(password);
      const { success, message } = answer.passwordReset;
      if (success) {
        trackPasswordResetSubmitSucceeded();
        // Both fields are emptied before the parent hears of the success. The return then skips
        // setSubmitting(false), so the form stays disabled until it is replaced.
        clearPassword();
        confirmation.clearPassword();
        return onSuccess(answer);
      }
      // The fallback is filled in before the reason is worked out, so the event and the screen
      // rest on the same text.
      const text = message || "Password reset failed. Please try again.";
      trackPasswordResetSubmitFailed(classifySubmitFailureReason(text));
      setError(text);
    } catch (failure) {
      logger.error("Password reset error:", failure);
      trackPasswordResetSubmitFailed("unknown");
      setError(messageOf(failure, "Password reset failed"));
    }
    // Only a failure gets here. The passwords are kept, so another try needs no retyping.
    setSubmitting(false);
  };
  // It wraps either field's setter so that an edit in one or the other also removes the error of
  // the last attempt, which was about the old input.
  const changes = (set: (text: string) => void) => (text: string) => {
    set(text);
    setError(null);
  };

  return (
    <Box component="form" noValidate onSubmit={submit}>
      <PasswordField
        label="New Master Password"
        autoFocus
        autoComplete="new-password"
        disabled={isSubmitting}
        inputRef={passwordField}
        value={password}
        onChange={changes(setPassword)}
        error={password !== "" && !isLongEnough}
        helperText={
          password !== "" && !isLongEnough
            ? `Password must be at least ${PASSWORD_MIN_LENGTH} characters`
            : " "
        }
      />
      <PasswordField
        label="Confirm New Password"
        autoComplete="new-password"
        disabled={isSubmitting}
        value={confirmation.password}
        onChange={changes(confirmation.setPassword)}
        error={confirmation.password !== "" && !isConfirmed}
        helperText={confirmation.password !== "" && !isConfirmed ? "Passwords do not match" : " "}
        sx={{ mt: 1.5, mb: 2 }}
      />
      {error && <StepError>{error}</StepError>}
      <StepButtons onCancel={onBack} isCancelDisabled={isSubmitting}>
        <Button
          type="submit"
          variant="contained"
          size="large"
          disabled={!isAllowed || isSubmitting}
          startIcon={isSubmitting && <CircularProgress size={16} color="inherit" />}
        >
          {isSubmitting ? "Resetting..." : "Reset Password"}
        </Button>
      </StepButtons>
    </Box>
  );
}

function Paragraph({ children }: { children: React.ReactNode }) {
  // The selector matches only a paragraph that follows another, so of two the second gets the gap
  // and the first none.
  return <Box sx={{ "& + &": { mt: 1.5 } }}>{children}</Box>;
}

const notice = {
  p: 2.5,
  textAlign: "center",
  borderRadius: 2,
  border: 1,
  borderColor: "divider",
} as const;
