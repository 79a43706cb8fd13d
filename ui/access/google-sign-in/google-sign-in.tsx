/** The way to Google's own page, and what has to be ticked there. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import { alpha, type Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { SignInProviderInfo } from "../../../common/sign-in";
import { BRANDING_ASSETS } from "../../shell/branding";
import { useFocusAfter } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { ProviderLogo } from "../sync/provider-logo";
import type { GoogleSignIn } from "./use-google-sign-in";

interface GoogleSignInButtonProps {
  google: GoogleSignIn;
  disabled: boolean;
  onClick(): void;
}

/**
 * Fits the state of a Google sign-in to the general button. A provider error passes null as the
 * provider, which disables the button even if a provider is at hand. During the sign-in the label
 * gives way to the progress text.
 */
export function GoogleSignInButton({ google, disabled, onClick }: GoogleSignInButtonProps) {
  const { provider, providerError, isSigningIn, progress, cancel } = google;
  return (
    <SignInButton
      provider={providerError ? null : provider}
      isSigningIn={isSigningIn}
      disabled={disabled}
      onClick={onClick}
      onCancel={cancel}
    >
      {isSigningIn ? progress : "Sign in with Google"}
    </SignInButton>
  );
}

interface SignInButtonProps {
  /** Without one there is nothing to press. */
  provider: SignInProviderInfo | null | undefined;
  /**
   * While true, the main button is disabled and shows a spinner, and "Cancel" appears.
   */
  isSigningIn: boolean;
  /**
   * Concerns the main button alone; "Cancel" depends only on `onCancel`.
   */
  disabled?: boolean;
  onClick(): void;
  /** Absent while the sign-in can't be called off. */
  onCancel?: () => void;
  /** "Cancel" stands below the button, not beside it. */
  isNarrow?: boolean;
  children: ReactNode;
}

/** Leads to the provider's own page, and back from there by "Cancel". */
export function SignInButton(props: SignInButtonProps) {
  const { provider, isSigningIn, disabled, onClick, onCancel, isNarrow, children } = props;
  // "Cancel" goes away when the sign-in ends, and keyboard focus on it would be lost. The ref ties
  // the hook to the main button, which is there before, during and after.
  const signInAgain = useFocusAfter<HTMLButtonElement>(isSigningIn);
  // The main button can be pressed only with a provider, outside a sign-in and when not disabled
  // from outside. A missing provider also leaves out the logo, while the label stays. "Cancel" is
  // drawn even without `onCancel`, but disabled, so the layout doesn't jump once cancelling
  // becomes possible.
  return (
    <Box sx={isNarrow ? below : beside}>
      <Button
        ref={signInAgain}
        variant="outlined"
        size="large"
        disabled={disabled || isSigningIn || !provider}
        onClick={onClick}
        startIcon={provider && <ProviderLogo provider={provider} />}
        endIcon={isSigningIn && <CircularProgress size={16} color="inherit" />}
        sx={[signInButton, isSigningIn && signingInButton]}
      >
        {children}
      </Button>
      {isSigningIn && (
        <Button
          variant="text"
          size={isNarrow ? "small" : "medium"}
          disabled={!onCancel}
          onClick={onCancel}
        >
          Cancel
        </Button>
      )}
    </Box>
  );
}

/** Shows the one box on Google's page that must be ticked, as it looks there. */
export function DrivePermission({ reason }: { reason: string }) {
  // The ticked box is a picture with a tooltip and has no handler: the real choice is made on
  // Google's page, so nothing here can tell whether it was ticked. The empty `alt` marks the logo
  // as decoration for screen readers. `reason` is the only part that the caller supplies.
  return (
    <>
      <Box sx={panel}>
        <Typography sx={{ fontWeight: "fontWeightMedium" }}>
          Make sure to check this box during sign in.
        </Typography>
        <Typography variant="body2">{reason}</Typography>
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

/**
 * Wrapping lets "Cancel" drop to the next line where the row is too short for both buttons.
 */
const beside = { display: "flex", flexWrap: "wrap", alignItems: "center", gap: 2 };
/**
 * Without `justifyItems: "start"` the grid would stretch both buttons to its full width.
 */
const below = { display: "grid", justifyItems: "start", gap: 1 };

/**
 * The minimum width keeps the button from shrinking when a shorter label takes over, and tabular
 * figures give all digits the same width, so a changing number doesn't make the text shift.
 */
const signInButton = { minWidth: 264, fontVariantNumeric: "tabular-nums" };

/** Disabled, but with words that are meant to be read. */
const signingInButton = { "&.Mui-disabled": { color: "text.secondary" } };

/**
 * A function of the theme, as the radius and the tint come from it. `mt` and `p` count in the
 * theme's spacing units, not in pixels.
 */
const panel = ({ custom }: Theme) => ({
  mt: 4,
  p: 3,
  borderRadius: custom.borderRadius.xl,
  // At full strength the tint would swallow the smaller words.
  backgroundColor: alpha(custom.config.colors.background.tertiary, 0.5),
});

/**
 * Lays out logo, words and tick in one row. The words have `flex: 1`, so they take the space left
 * over and push the tick to the right edge.
 */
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

/**
 * The radius is a string because `sx` multiplies a plain number by the theme's own radius. Width
 * and height are plain numbers and mean pixels, the same 18 as the logo's height.
 */
const tickedBox = {
  width: 18,
  height: 18,
  display: "grid",
  placeItems: "center",
  borderRadius: "3px",
  color: "primary.contrastText",
  backgroundColor: "primary.main",
};
