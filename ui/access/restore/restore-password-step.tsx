/** Asks for the master password of the vault in Google Drive, and has it brought to this computer. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Typography from "@mui/material/Typography";
import { type SubmitEvent, useState } from "react";
import type { DiscoveredVault, RestoreUnlockResult } from "../../../common/records/onboarding";
import { track } from "../../shell/analytics";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { PasswordField } from "../../shell/fields/password-field";
import { useFocusAfter } from "../../shell/focus-return";
import { StepPage } from "../first-run/step-page";
import type { OnboardingStepProps } from "../first-run/step-props";
import { WINDOWS_VAULT_SETUP_ERROR, WindowsVaultSetupAlert } from "../first-run/windows-vault";
import { CARD_WIDTH, StripVaultLines, VaultCard } from "./vault-lines";

interface RestorePasswordStepProps extends OnboardingStepProps {
  /**
   * Either of these is enough for the card above the form; with neither, the card is left out.
   */
  email?: string;
  vault?: DiscoveredVault;
  onSignOut(): Promise<void>;
}

/**
 * A refused password is kept here as `refusal`, while `error` comes from the owner of the step.
 * The password stays in this component: `onSubmit` is called without it, once `unlock` has
 * succeeded.
 */
export function RestorePasswordStep(props: RestorePasswordStepProps) {
  const { email, vault, onSubmit, onSignOut, loading, error } = props;
  const [password, setPassword] = useState("");
  const [isUnlocking, setUnlocking] = useState(false);
  const [refusal, setRefusal] = useState<string | null>(null);
  // Covers the unlocking itself and whatever the owner does afterwards. Either one locks the field
  // and both buttons.
  const isWorking = isUnlocking || loading;
  // A disabled input can't hold the focus, so the hook gets the same flag that disables the field.
  const field = useFocusAfter<HTMLInputElement>(isWorking);
  // The refusal of the last attempt goes before the owner's error, which shows again as soon as
  // the refusal is cleared.
  const problem = refusal ?? error;

  const submit = async (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (!password || isWorking) return;
    track("onboarding_restore_sign_in");
    setRefusal(null);
    setUnlocking(true);
    // `unlock` turns a thrown failure into an unsuccessful answer, so there is one to look at in
    // either case.
    const answer = await unlock(password);
    // `isUnlocking` is still true here, so the form stays locked between the unlocking and the end
    // of the owner's work.
    if (answer.success) await onSubmit();
    else {
      track("onboarding_restore_sign_in_failed", { reason: answer.reason });
      setRefusal(answer.error);
    }
    setUnlocking(false);
  };

  return (
    <StepPage
      title="Unlock your Zelvanti"
      subhead="Changes will automatically sync across all your devices."
    >
      {(email || vault) && (
        <VaultCard email={email}>{vault && <StripVaultLines vault={vault} />}</VaultCard>
      )}
      <Box component="form" noValidate onSubmit={submit} sx={{ maxWidth: CARD_WIDTH, mt: 4 }}>
        <Typography sx={{ mb: 2 }}>Enter Master Password to unlock your Zelvanti.</Typography>
        <PasswordField
          label="Master Password"
          autoFocus
          eyeShows="state"
          inputRef={field}
          disabled={isWorking}
          value={password}
          onChange={(text) => {
            setPassword(text);
            // A refusal belongs to the password that was sent; the first change to the text takes
            // it away.
            setRefusal(null);
          }}
        />
        {problem && (
          <Box sx={{ mt: 2 }}>
            {problem === WINDOWS_VAULT_SETUP_ERROR ? (
              <WindowsVaultSetupAlert />
            ) : (
              <Alert severity="error">{problem}</Alert>
            )}
          </Box>
        )}
        <Box
          sx={{ mt: 3, display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 2 }}
        >
          <Button variant="outlined" size="large" disabled={isWorking} onClick={onSignOut}>
            Sign out
          </Button>
          <Button
            type="submit"
            variant="contained"
            size="large"
            disabled={!password || isWorking}
            endIcon={isWorking && <CircularProgress size={16} color="inherit" />}
          >
            {isWorking ? "Unlocking…" : "Unlock"}
          </Button>
        </Box>
      </Box>
    </StepPage>
  );
}

/**
 * Passes the core's answer on, refusals included. A missing bridge and a failed call both end in
 * the general answer at the bottom.
 */
async function unlock(password: string): Promise<RestoreUnlockResult> {
  try {
    const { onboarding } = desktopBridge()?.api ?? {};
    // The `await` matters: a bare `return` of the promise would let a rejection past the `catch`.
    if (onboarding) return await onboarding.restoreUnlock({ password });
  } catch (error) {
    logger.error("RestorePasswordStep: unlock failed", error);
  }
  // `reason` goes to the analytics and `error` to the alert, so both are needed here as well.
  return {
    success: false,
    reason: "failed",
    error: "Something went wrong. Please try again.",
  };
}
