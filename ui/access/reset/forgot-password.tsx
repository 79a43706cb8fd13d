/** The way out for whoever can't remember the master password. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { trackPasswordResetStarted } from "./reset-events";

interface ForgotPasswordProps {
  disabled: boolean;
  onAsked(): void;
}

/**
 * It keeps no state and starts no reset itself: the parent decides in onAsked what comes next.
 */
export function ForgotPassword({ disabled, onAsked }: ForgotPasswordProps) {
  return (
    <Box sx={place}>
      <Button
        variant="text"
        disabled={disabled}
        onClick={() => {
          // The event goes out first, while this button is still mounted, because onAsked may
          // replace the screen.
          trackPasswordResetStarted();
          onAsked();
        }}
      >
        Forgot Password?
      </Button>
    </Box>
  );
}

/**
 * It stands in both for a call that throws and for an answer that gives no reason.
 */
const SOMETHING_WENT_WRONG = "Something went wrong. Please try again.";

interface StartOverProps {
  disabled: boolean;
  onStartedOver(): void;
}

/** In place of it for a vault that has no account yet: nobody could vouch for its owner, and it is empty. */
export function StartOver({ disabled, onStartedOver }: StartOverProps) {
  const [isRunning, setRunning] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const startOver = async () => {
    setRunning(true);
    setError(null);
    try {
      // Without a desktop bridge the call is skipped and answer is undefined, which ends in the
      // general error text below and not in an exception.
      const answer = await desktopBridge()?.api.onboarding.abandonNewVaultForRestore({});
      // Success returns before setRunning(false), so the button stays disabled while the parent
      // moves on and can't start a second run.
      if (answer?.success) return onStartedOver();
      // The || also replaces an empty error string, which would otherwise show nothing at all.
      setError(answer?.error || SOMETHING_WENT_WRONG);
    } catch (failure) {
      logger.error("Starting over failed", failure);
      setError(SOMETHING_WENT_WRONG);
    }
    // Only the failed ways get here, and they make the button usable for another try.
    setRunning(false);
  };
  return (
    <Box sx={place}>
      <Button variant="text" disabled={disabled || isRunning} onClick={startOver}>
        Start over
      </Button>
      {error && (
        <Typography role="alert" sx={{ fontSize: "body2.fontSize", color: "error.dark" }}>
          {error}
        </Typography>
      )}
    </Box>
  );
}

/**
 * Both buttons use the same place and the same least height, so one can stand in for the other
 * without moving what is around it.
 */
const place = { mt: 1, minHeight: 40, display: "grid", placeItems: "center" } as const;
