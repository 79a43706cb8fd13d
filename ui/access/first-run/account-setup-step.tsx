/** Connects the Google account that the vault belongs to and is backed up with. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type { AccountProfile } from "../../../common/records/account";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { getAccountProfile } from "../../shell/bridge/readers";
import { useFocusAfter } from "../../shell/focus-return";
import { DrivePermission, GoogleSignInButton } from "../google-sign-in/google-sign-in";
import { getAccountSetupAlertText } from "../google-sign-in/sign-in-failure";
import { SignedInAsControl } from "../google-sign-in/signed-in-as";
import { useGoogleSignIn } from "../google-sign-in/use-google-sign-in";
import { StepPage } from "./step-page";
import type { OnboardingStepProps } from "./step-props";

const SOMETHING_WENT_WRONG = "Something went wrong. Please try again.";

interface AccountSetupStepProps extends OnboardingStepProps {
  /** The new vault is gone: the user goes on with the one in Google Drive. */
  onStartOver(): void;
}

export function AccountSetupStep(props: AccountSetupStepProps) {
  const { onSubmit, onStartOver, loading, error } = props;
  const google = useGoogleSignIn({
    event: "onboarding_google_sign_in",
    ask: (onboarding, request) => onboarding.emailSignIn(request),
  });
  const [email, setEmail] = useState<string | null>(null);
  const [profile, setProfile] = useState<AccountProfile | null>(null);
  const [ownVaultEmail, setOwnVaultEmail] = useState<string | null>(null);
  const [startOverError, setStartOverError] = useState<string | null>(null);

  const signIn = async () => {
    setOwnVaultEmail(null);
    setStartOverError(null);
    const answer = await google.signIn();
    if (!answer?.email) return;
    if (!answer.success) return setOwnVaultEmail(answer.email);
    setEmail(answer.email);
    try {
      setProfile(await getAccountProfile());
    } catch (failure) {
      logger.error("Failed to get account profile:", failure);
    }
    await onSubmit();
  };

  const startOver = async (email: string) => {
    setStartOverError(null);
    try {
      const answer = await desktopBridge()?.api.onboarding.abandonNewVaultForRestore({ email });
      if (answer?.success) onStartOver();
      else setStartOverError(answer?.error || SOMETHING_WENT_WRONG);
    } catch (failure) {
      logger.error("AccountSetupStep: start over failed", failure);
      setStartOverError(SOMETHING_WENT_WRONG);
    }
  };

  const content = () => {
    if (ownVaultEmail) {
      return (
        <OwnVault
          email={ownVaultEmail}
          disabled={loading}
          onUseExisting={() => startOver(ownVaultEmail)}
          onUseAnother={signIn}
        />
      );
    }
    if (email && profile) return <Verified email={profile.email} />;
    return (
      <>
        <GoogleSignInButton google={google} disabled={loading || email !== null} onClick={signIn} />
        <DrivePermission reason="Zelvanti needs access to your Google Drive to back up your data." />
      </>
    );
  };

  return (
    <StepPage
      title="Set up your Zelvanti account"
      subhead="Sign in with your primary email to create your Zelvanti account. Your encrypted data will automatically back up to this Google Drive."
      error={getAccountSetupAlertText(google.error, startOverError, error)}
    >
      {content()}
    </StepPage>
  );
}

interface OwnVaultProps {
  email: string;
  disabled: boolean;
  onUseExisting(): Promise<void>;
  onUseAnother(): void;
}

/** A second vault beside the first one would leave the household with two halves. */
function OwnVault({ email, disabled, onUseExisting, onUseAnother }: OwnVaultProps) {
  const [isStartingOver, setStartingOver] = useState(false);
  const useExisting = useFocusAfter<HTMLButtonElement>(isStartingOver);
  const startOver = async () => {
    setStartingOver(true);
    await onUseExisting();
    setStartingOver(false);
  };
  return (
    <>
      <SignedInAsControl email={email} />
      <Alert severity="info" sx={{ my: 3 }}>
        You already have a Zelvanti in your Google Drive. A new install can't continue for this
        account. You can use your existing Zelvanti on this device instead.
      </Alert>
      <Box sx={{ display: "flex", flexWrap: "wrap", gap: 2 }}>
        <Button
          ref={useExisting}
          autoFocus
          variant="contained"
          size="large"
          disabled={disabled || isStartingOver}
          onClick={startOver}
        >
          Use existing Zelvanti
        </Button>
        <Button
          variant="outlined"
          size="large"
          disabled={disabled || isStartingOver}
          onClick={onUseAnother}
        >
          Use another Google account
        </Button>
      </Box>
    </>
  );
}

function Verified({ email }: { email: string }) {
  return (
    <Box sx={verified}>
      <Typography noWrap>{email}</Typography>
      <Typography
        variant="caption"
        sx={{ color: "success.dark", fontWeight: "fontWeightMedium", textTransform: "uppercase" }}
      >
        Verified
      </Typography>
    </Box>
  );
}

const verified = ({ palette, custom }: Theme) => ({
  px: 2.5,
  py: 2,
  display: "flex",
  alignItems: "center",
  justifyContent: "space-between",
  gap: 2,
  borderRadius: custom.borderRadius.lg,
  border: `1px solid ${alpha(palette.success.main, 0.3)}`,
  backgroundColor: alpha(palette.success.main, 0.08),
});
