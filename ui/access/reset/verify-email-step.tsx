/** Has the person sign in with the Google account that the vault belongs to. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import { useState } from "react";
import { logger } from "../../shell/bridge/logger";
import { useFocusAfter } from "../../shell/focus-return";
import { useBrowserSignIn } from "../google-sign-in/use-browser-sign-in";
import { securityService } from "../security-service";
import { ProviderLogo } from "../sync/provider-logo";
import {
  classifyEmailVerifyErrorCode,
  trackPasswordResetEmailVerifyFailed,
  trackPasswordResetEmailVerifySucceeded,
} from "./reset-events";
import { StepError, StepHead } from "./step-parts";

const ONLY_GOOGLE = "Only Google sign-in is currently supported. Please contact support.";

interface PasswordResetVerifyEmailProps {
  /**
   * Compared without regard to case, but handed to the sign-in and the logo as it came.
   */
  provider: string;
  /**
   * Masked by the parent; the full address doesn't enter this step.
   */
  maskedPrimaryEmail: string;
  onVerified(): void;
  /**
   * Without it there is no way back while idle. The Cancel shown during a sign-in is another one:
   * it stops the sign-in and stays on this step.
   */
  onBack?(): void;
}

export function PasswordResetVerifyEmail(props: PasswordResetVerifyEmailProps) {
  const { provider, maskedPrimaryEmail, onVerified, onBack } = props;
  const [error, setError] = useState<string | null>(null);
  const { isSigningIn, secondsLeft, signIn, cancel } = useBrowserSignIn();
  // Goes on the sign-in button, which is disabled for as long as isSigningIn holds and can't keep
  // the keyboard focus during that time.
  const signInAgain = useFocusAfter<HTMLButtonElement>(isSigningIn);
  // "Gmail" and "gmail" both pass. For any other provider the button is disabled and ONLY_GOOGLE
  // takes the place of any other error, so verify can't be started from here.
  const isGoogle = provider.toLowerCase() === "gmail";

  // The text is for the person and the code for the event, where it is narrowed first. Without a
  // code, as after an exception, the event says "unknown".
  const fail = (text: string, code?: string) => {
    trackPasswordResetEmailVerifyFailed(classifyEmailVerifyErrorCode(code));
    setError(text);
  };

  // There are three ways to end without success, and all go through fail, so each one is counted
  // and shown. The sign-in may give a string instead of an answer, the answer may say not
  // verified, or the call may throw. The parent moves on only when verified is true.
  const verify = async () => {
    // Takes the message of the last attempt away before the new one starts.
    setError(null);
    try {
      const answer = await signIn(provider, securityService.verifyEmailOwnership);
      // The string itself serves as the code: "cancelled" and "timeout" are in the list of known
      // codes and are counted under their own names, while the person reads the same sentence for
      // both.
      if (typeof answer === "string") return fail("Verification canceled.", answer);
      if (!answer.verified) {
        // With || an empty message gets the general sentence too, so the alert has words in it.
        return fail(answer.message || "Verification failed. Please try again.", answer.errorCode);
      }
      trackPasswordResetEmailVerifySucceeded();
      onVerified();
    } catch (failure) {
      logger.error("Failed to verify email ownership:", failure);
      fail("Failed to verify email ownership. Please try again.");
    }
  };

  // Compared with null and not for truth, so that the last second still reads "(0s)". With 45 left
  // it reads "Signing in... (45s)"; while there is no countdown the brackets are left out.
  const signingIn = secondsLeft === null ? "Signing in..." : `Signing in... (${secondsLeft}s)`;
  return (
    <>
      <StepHead icon="mail" title="Verify Email">
        Authenticate with your primary account ({maskedPrimaryEmail}) to continue.
      </StepHead>
      {(!isGoogle || error) && <StepError>{isGoogle ? error : ONLY_GOOGLE}</StepError>}
      <Box sx={{ display: "grid", gap: 2 }}>
        <Button
          ref={signInAgain}
          fullWidth
          variant="outlined"
          size="large"
          disabled={isSigningIn || !isGoogle}
          startIcon={<ProviderLogo provider={provider} size={18} />}
          endIcon={isSigningIn && <CircularProgress size={16} color="inherit" />}
          onClick={verify}
          sx={googleButton}
        >
          {isSigningIn ? signingIn : `Sign in with ${isGoogle ? "Google" : provider}`}
        </Button>
        {isSigningIn && (
          <Button
            variant="text"
            size="small"
            disabled={!cancel}
            onClick={cancel}
            sx={{ justifySelf: "center" }}
          >
            Cancel
          </Button>
        )}
        {!isSigningIn && onBack && (
          <Button fullWidth variant="outlined" size="large" onClick={onBack}>
            Cancel
          </Button>
        )}
      </Box>
    </>
  );
}

/** As on Google's own pages, in the dark theme too. */
const googleButton = {
  backgroundColor: "#fff",
  borderColor: "#dadce0",
  color: "#3c4043",
  fontVariantNumeric: "tabular-nums",
  "&:hover": { backgroundColor: "#f8f9fa", borderColor: "#dadce0" },
  // Disabled, but with words that are meant to be read.
  "&.Mui-disabled": { color: "#5f6368", borderColor: "#dadce0" },
} as const;
