/** Signs in with the Google account whose Drive holds the vault. */
import Button from "@mui/material/Button";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { StepPage } from "../first-run/step-page";
import type { OnboardingStepProps } from "../first-run/step-props";
import { DrivePermission, GoogleSignInButton } from "../google-sign-in/google-sign-in";
import { getAccountSetupAlertText } from "../google-sign-in/sign-in-failure";
import { useGoogleSignIn } from "../google-sign-in/use-google-sign-in";

/**
 * Hands on nothing but the email of the account. A failed sign-in and a failure of the step
 * itself, passed in as `error`, share one alert text.
 */
export function RestoreGoogleStep(props: OnboardingStepProps<{ email: string }>) {
  const { onSubmit, onBack, loading, error } = props;
  const google = useGoogleSignIn({
    event: "onboarding_restore_google_sign_in",
    ask: (onboarding, request) => onboarding.restoreEmailSignIn(request),
    // One that had just gone through would leave its account behind.
    onCancel: () => void forgetAccount(),
  });

  // An answer without an email leaves the user on this page: `onSubmit` isn't called, and the
  // button can be used again.
  const signIn = async () => {
    const answer = await google.signIn();
    if (answer?.email) await onSubmit({ email: answer.email });
  };
  // The clearing is awaited first, so the step before this one doesn't open while the account is
  // still being forgotten. `onBack` is optional; without it only the clearing happens.
  const goBack = async () => {
    await forgetAccount();
    await onBack?.();
  };

  return (
    <StepPage
      title="Set up from Google Drive"
      subhead="Sign in with the primary Google account that holds your Zelvanti vault."
      error={getAccountSetupAlertText(google.error, error)}
    >
      <GoogleSignInButton google={google} disabled={loading} onClick={signIn} />
      <DrivePermission reason="Zelvanti needs access to your Google Drive to find your vault." />
      <Button
        variant="outlined"
        size="large"
        disabled={loading || google.isSigningIn}
        onClick={goBack}
        sx={{ mt: 4 }}
      >
        Back
      </Button>
    </StepPage>
  );
}

/**
 * Serves both the cancelled sign-in and the Back button. It never rejects: a failure is logged and
 * swallowed, so going back still works and the cancel handler can drop the promise. Without a
 * desktop bridge it does nothing.
 */
async function forgetAccount(): Promise<void> {
  try {
    await desktopBridge()?.api.onboarding.restoreClearSession();
  } catch (error) {
    logger.error("Failed to clear restore session on back:", error);
  }
}
