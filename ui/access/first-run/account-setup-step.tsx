/** Connects the Google account that the vault belongs to and is backed up with. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Chip from "@mui/material/Chip";
import CircularProgress from "@mui/material/CircularProgress";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { type Ref, useEffect, useState } from "react";
import type { AccountProfile } from "../../../common/records/account";
import type { SignInProviderInfo } from "../../../common/sign-in";
import { track } from "../../shell/analytics";
import { BRANDING_ASSETS } from "../../shell/branding";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { emailProviderService, getAccountProfile } from "../../shell/bridge/readers";
import { useFocusAfter } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { SIGN_IN_CANCELED, useBrowserSignIn } from "../google-sign-in/use-browser-sign-in";
import { ProviderLogo } from "../sync/provider-logo";
import {
  findSignInFailure,
  getAccountSetupAlertText,
  getGoogleSignInFailureReason,
} from "./account-setup";
import { StepPage } from "./step-page";
import type { OnboardingStepProps } from "./step-props";

export function AccountSetupStep({ onSubmit, loading, error }: OnboardingStepProps) {
  const { provider, providerError } = useProvider();
  const browser = useBrowserSignIn();
  const signInAgain = useFocusAfter<HTMLButtonElement>(browser.isSigningIn);
  const [signInError, setSignInError] = useState<string | null>(null);
  const [email, setEmail] = useState<string | null>(null);
  const [profile, setProfile] = useState<AccountProfile | null>(null);
  const [ownVaultEmail, setOwnVaultEmail] = useState<string | null>(null);

  const fail = (text: string) => {
    track("onboarding_google_sign_in_failed", { reason: getGoogleSignInFailureReason(text) });
    setSignInError(text);
  };

  const signIn = async () => {
    track("onboarding_google_sign_in");
    setSignInError(null);
    setOwnVaultEmail(null);
    const { onboarding } = desktopBridge()?.api ?? {};
    if (!onboarding || !provider) return setSignInError("Signing in isn't possible here.");
    const name = provider.displayName || provider.name || "email provider";
    try {
      const answer = await browser.signIn(provider.id, (cancellationId) =>
        onboarding.emailSignIn({ provider: provider.id, cancellationId }),
      );
      if (!answer) return setSignInError(SIGN_IN_CANCELED);
      const failure = findSignInFailure(answer, name);
      if (failure) return fail(failure);
      if (!answer.success) return setOwnVaultEmail(answer.email ?? null);
      await welcome(answer.email!);
    } catch {
      fail(`Failed to sign in with ${name}`);
    }
  };

  const welcome = async (email: string) => {
    setEmail(email);
    try {
      setProfile(await getAccountProfile());
    } catch (error) {
      logger.error("Failed to get account profile:", error);
    }
    await onSubmit();
  };

  const content = () => {
    if (ownVaultEmail) {
      return (
        <OwnVault
          email={ownVaultEmail}
          disabled={loading}
          onUseAnother={signIn}
          buttonRef={signInAgain}
        />
      );
    }
    if (email && profile) return <Verified email={profile.email} />;
    return (
      <>
        <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "center", gap: 2 }}>
          <Button
            ref={signInAgain}
            variant="outlined"
            size="large"
            disabled={
              loading ||
              browser.isSigningIn ||
              provider === undefined ||
              Boolean(email || providerError)
            }
            onClick={signIn}
            startIcon={provider && !providerError && <ProviderLogo provider={provider} />}
            endIcon={browser.isSigningIn && <CircularProgress size={16} color="inherit" />}
            sx={[signInButton, browser.isSigningIn && signingInButton]}
          >
            {browser.isSigningIn ? browser.progress : "Sign in with Google"}
          </Button>
          {browser.isSigningIn && (
            <Button variant="text" disabled={!browser.cancel} onClick={browser.cancel}>
              Cancel
            </Button>
          )}
        </Box>
        <DrivePermission />
      </>
    );
  };

  return (
    <StepPage
      title="Set up your Zelvanti account"
      subhead="Sign in with your primary email to create your Zelvanti account. Your encrypted data will automatically back up to this Google Drive."
      error={getAccountSetupAlertText(providerError, signInError, error)}
    >
      {content()}
    </StepPage>
  );
}

/** The first provider that the core knows; undefined until it answers. Only Google is offered so far. */
function useProvider() {
  const [provider, setProvider] = useState<SignInProviderInfo | null>();
  const [providerError, setProviderError] = useState<string | null>(null);
  useEffect(() => {
    emailProviderService.getSupportedProviders().then(
      ([first]) => {
        setProvider(first ?? null);
        if (first && first.id.toLowerCase() !== "gmail") {
          setProviderError("Only Google sign-in is currently supported. Please contact support.");
        }
      },
      (error) => {
        logger.error("Failed to load providers:", error);
        setProviderError("Failed to load email providers. Please try again.");
      },
    );
  }, []);
  return { provider, providerError };
}

interface OwnVaultProps {
  email: string;
  disabled: boolean;
  onUseAnother(): void;
  buttonRef: Ref<HTMLButtonElement>;
}

/** A second vault beside the first one would leave the household with two halves. */
function OwnVault({ email, disabled, onUseAnother, buttonRef }: OwnVaultProps) {
  return (
    <>
      <Chip
        label={
          <>
            Signed in as <strong>{email}</strong>
          </>
        }
      />
      <Alert severity="info" sx={{ my: 3 }}>
        You already have a Zelvanti in your Google Drive. A new install can't continue for this
        account. Using your existing Zelvanti on this device comes with a later version.
      </Alert>
      <Button
        ref={buttonRef}
        variant="contained"
        size="large"
        disabled={disabled}
        onClick={onUseAnother}
      >
        Use another Google account
      </Button>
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

/** Shows the one box on Google's page that must be ticked, as it looks there. */
function DrivePermission() {
  return (
    <>
      <Box sx={panel}>
        <Typography sx={{ fontWeight: "fontWeightMedium" }}>
          Make sure to check this box during sign in.
        </Typography>
        <Typography variant="body2">
          Zelvanti needs access to your Google Drive to back up your data.
        </Typography>
        <Box sx={permission}>
          <Box component="img" src={BRANDING_ASSETS.GOOGLE_DRIVE_MARK} alt="" sx={{ height: 18 }} />
          <Typography sx={{ flex: 1, fontSize: "body2.fontSize" }}>
            See, create, and delete its own configuration data in your Google Drive.
          </Typography>
          <Tooltip title="Check this during Google sign-in">
            <Box sx={tickedBox}>
              <MinimalistIcon name="check" size="xs" strokeWidth={3} />
            </Box>
          </Tooltip>
        </Box>
      </Box>
      <Typography
        variant="caption"
        component="p"
        sx={{ mt: 4, pt: 2, borderTop: 1, borderColor: "divider" }}
      >
        Zelvanti can't see your personal files or folders in Google Drive. It only stores and reads
        the encrypted backup it creates in your Drive.
      </Typography>
    </>
  );
}

const signInButton = { minWidth: 264, fontVariantNumeric: "tabular-nums" };

/** Disabled, but with words that are meant to be read. */
const signingInButton = { "&.Mui-disabled": { color: "text.secondary" } };

const panel = ({ custom }: Theme) => ({
  mt: 4,
  p: 3,
  borderRadius: custom.borderRadius.xl,
  // At full strength the tint would swallow the smaller words.
  backgroundColor: alpha(custom.config.colors.background.tertiary, 0.5),
});

const permission = ({ custom, palette }: Theme) => ({
  mt: 2,
  px: 2,
  py: 1.5,
  display: "flex",
  alignItems: "center",
  gap: 2,
  borderRadius: custom.borderRadius.lg,
  border: `1px solid ${palette.divider}`,
  backgroundColor: palette.background.paper,
});

const tickedBox = {
  width: 18,
  height: 18,
  display: "grid",
  placeItems: "center",
  borderRadius: "3px",
  color: "primary.contrastText",
  backgroundColor: "primary.main",
};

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
