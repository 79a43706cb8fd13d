/** Signs a relative in, whose Google Drive then gets a backup of the vault as well. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Divider from "@mui/material/Divider";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { OAuthErrorMessage, type SignInProviderInfo } from "../../../common/sign-in";
import { logger } from "../../shell/bridge/logger";
import { emailProviderService } from "../../shell/bridge/readers";
import { useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { useSnackbar } from "../../shell/snackbar";
import {
  trackFamilySharingAddDriveCancelled,
  trackFamilySharingAddDriveFailed,
  trackFamilySharingAddDriveStarted,
  trackFamilySharingAddDriveSucceeded,
} from "../../shell/status/family-sharing-events";
import type { CalledOff } from "../google-sign-in/attempt";
import { DrivePermission, SignInButton } from "../google-sign-in/google-sign-in";
import { useBrowserSignIn } from "../google-sign-in/use-browser-sign-in";
import { backupStatusService } from "./backup-status-service";
import { ProviderLogo } from "./provider-logo";
import { LocalFirstNote, ZelvantiWebLink } from "./web-links";

/**
 * The id picks the logo. These are only drawn as disabled buttons and never reach connect.
 */
const COMING_SOON = [
  { id: "dropbox", label: "Dropbox" },
  { id: "onedrive", label: "Microsoft OneDrive" },
  { id: "icloud", label: "Apple iCloud" },
];

interface AddDriveDialogProps {
  open: boolean;
  onClose(): void;
  onSuccess?(): void;
}

/**
 * Opening the dialog asks for the providers, and the Google button starts connect, which waits for
 * the sign-in in the browser. Success closes the dialog with a snackbar; a failure leaves it open
 * with an alert, ready for another try.
 */
export function AddDriveDialog({ open, onClose, onSuccess }: AddDriveDialogProps) {
  // Shared by loading the providers and by connecting. Each of the two clears it when it starts,
  // so an old message doesn't outlast a new try.
  const [error, setError] = useState<string | null>(null);
  const providers = useProviders(open, setError);
  const { isSigningIn, secondsLeft, cancel, signIn } = useBrowserSignIn();
  const { showSnackbar } = useSnackbar();

  // Both ways show the same words but are counted apart: a cancel has its own event, a timeout
  // counts as a failure.
  const endCalledOff = (how: CalledOff) => {
    if (how === "cancelled") trackFamilySharingAddDriveCancelled();
    else trackFamilySharingAddDriveFailed("timeout");
    setError("Connection canceled.");
  };
  // The reason is tracked and also shown as it is, so it has to be a sentence fit for the user.
  const fail = (reason: string) => {
    trackFamilySharingAddDriveFailed(reason);
    setError(reason);
  };

  const connect = async (provider: SignInProviderInfo) => {
    setError(null);
    trackFamilySharingAddDriveStarted();
    try {
      const answer = await signIn(provider.id, (cancellationId) =>
        backupStatusService.addDrive({ provider: provider.id, cancellationId }),
      );
      // signIn gives a string when the attempt was called off, and otherwise the answer of
      // addDrive. This check has to come before the fields of the answer are read.
      if (typeof answer === "string") return endCalledOff(answer);
      // A blocked write ends here without an event or an alert, and the dialog stays open.
      if (isWriteBlocked(answer)) return;
      const { status, message } = answer;
      // The core counts the same time, and may be the first to say that it is up.
      if (message === OAuthErrorMessage.TIMEOUT) return endCalledOff("timeout");
      if (status !== "success") {
        return fail(message || "Failed to connect the provider. Please try again.");
      }
      trackFamilySharingAddDriveSucceeded();
      showSnackbar(message || "Drive added successfully.", "success");
      // The dialog is closed before the caller hears of the success, so whatever onSuccess does
      // comes after the request to close.
      onClose();
      onSuccess?.();
    } catch (failure) {
      logger.error("AddDriveDialog: Failed to add drive", failure);
      fail(messageOf(failure) || "Failed to add drive. Please try again.");
    }
  };

  // The Google provider goes by the id "gmail". If the list has others but not this one, no
  // sign-in button appears, though the part about coming services still does.
  const google = providers?.find(({ id }) => id === "gmail");
  // Null means that no countdown runs and adds nothing; 45 gives " (45s)" after the text of the
  // button.
  const count = secondsLeft === null ? "" : ` (${secondsLeft}s)`;
  return (
    <Dialog
      open={open}
      onClose={isSigningIn ? undefined : onClose}
      aria-labelledby="add-drive-title"
      slotProps={{ paper: { sx: { width: 520, maxWidth: "90vw" } } }}
    >
      <DialogTitle id="add-drive-title">Share with family</DialogTitle>
      <DialogContent>
        <Typography variant="body2">
          Connect your loved ones' personal drive to give them secure, global access via{" "}
          <ZelvantiWebLink source="add_drive">Zelvanti Web</ZelvantiWebLink>.
        </Typography>
        <Box sx={{ my: 3 }}>
          {!providers && <CircularProgress size={20} aria-label="Loading providers" />}
          {providers?.length === 0 && (
            <Typography variant="body2">Provider connection is currently unavailable.</Typography>
          )}
          {google && (
            <SignInButton
              isNarrow
              provider={google}
              isSigningIn={isSigningIn}
              onClick={() => connect(google)}
              onCancel={cancel}
            >
              {isSigningIn
                ? `Signing in with ${google.displayName}…${count}`
                : `Sign in with ${google.displayName}`}
            </SignInButton>
          )}
          {providers && providers.length > 0 && (
            <>
              {error && (
                <Alert severity="error" sx={{ mt: 2 }}>
                  {error}
                </Alert>
              )}
              {google && (
                <DrivePermission reason="Zelvanti needs access to your Google Drive to back up your data." />
              )}
              <ComingSoon />
            </>
          )}
        </Box>
        <LocalFirstNote source="add_drive" />
      </DialogContent>
    </Dialog>
  );
}

/** Null until they are known. Asked for at each opening; meanwhile the last ones stand there. */
function useProviders(open: boolean, setError: (error: string | null) => void) {
  const [providers, setProviders] = useState<SignInProviderInfo[] | null>(null);
  const latest = useLatestAnswer();

  // Runs again whenever open changes. setError and latest are dependencies too, so they must keep
  // their identity between renders, or each render would ask for the providers anew.
  useEffect(() => {
    if (!open) return;
    setError(null);
    latest.ask(emailProviderService.getSupportedProviders(), setProviders, (failure) => {
      logger.error("AddDriveDialog: Failed to load providers", failure);
      setError("Failed to load providers. Please try again.");
      // Only null becomes an empty list, which ends the spinner and shows that connecting is
      // unavailable. A list from an earlier opening stays, with the error below it.
      setProviders((last) => last ?? []);
    });
    // On closing, an answer still under way is dropped, so it can't change a closed dialog. An
    // empty list goes back to null, and the next opening starts with the spinner instead of the
    // words left by the last failure; a filled list is kept.
    return () => {
      latest.drop();
      setProviders((last) => (last?.length ? last : null));
    };
  }, [open, setError, latest]);
  return providers;
}

/**
 * Shown only when the list of providers is not empty. The logos are greyed by a filter on the
 * image, since disabling a button doesn't take the colour out of a picture.
 */
function ComingSoon() {
  return (
    <>
      <Divider sx={{ my: 3 }}>
        <Typography variant="caption">Coming soon</Typography>
      </Divider>
      <Box sx={{ display: "flex", flexWrap: "wrap", gap: 1.5 }}>
        {COMING_SOON.map(({ id, label }) => (
          <Button
            key={id}
            variant="outlined"
            disabled
            startIcon={<ProviderLogo provider={id} />}
            sx={{ "& img": { filter: "grayscale(1)", opacity: 0.5 } }}
          >
            {label}
          </Button>
        ))}
      </Box>
    </>
  );
}
