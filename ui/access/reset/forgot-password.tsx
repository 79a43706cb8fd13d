/** The way out for whoever can't remember the master password. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { APP_CONFIG } from "../../shell/app-config";

interface ForgotPasswordProps {
  disabled: boolean;
  onAsked(): void;
}

export function ForgotPassword({ disabled, onAsked }: ForgotPasswordProps) {
  const [wasAsked, setAsked] = useState(false);
  return (
    <Box sx={{ mt: 1, minHeight: 40, display: "grid", placeItems: "center" }} aria-live="polite">
      {wasAsked ? (
        <Typography variant="body2" sx={{ textAlign: "center", textWrap: "balance" }}>
          Resetting your master password comes with a later version of{" "}
          {APP_CONFIG.BRANDING.APP_NAME}.
        </Typography>
      ) : (
        <Button
          variant="text"
          disabled={disabled}
          onClick={() => {
            setAsked(true);
            onAsked();
          }}
        >
          Forgot Password?
        </Button>
      )}
    </Box>
  );
}
