/** The vault is on this computer; what is left is to sign in to it. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Typography from "@mui/material/Typography";
import { MinimalistIcon } from "../../shell/icons";
import type { OnboardingStepProps } from "../first-run/step-props";

/**
 * The button has the focus from the start, so Enter is enough to go on, and loading disables it
 * against a second submit. After a failure the error appears above the rest, and the button can be
 * pressed again once loading has ended. onSubmit is wrapped in a function so that it gets no
 * argument; passed directly, it would receive the click event as the step's result.
 */
export function RestoreFinishStep({ onSubmit, loading, error }: OnboardingStepProps) {
  return (
    <Box component="section" sx={{ textAlign: "center" }}>
      {error && (
        <Alert severity="error" sx={{ mb: 4, textAlign: "left" }}>
          {error}
        </Alert>
      )}
      <Box sx={{ color: "success.main" }}>
        <MinimalistIcon name="circle-check" style={{ width: 48, height: 48 }} aria-hidden />
      </Box>
      <Typography variant="h2" component="h1" sx={{ mt: 2 }}>
        Setup is complete
      </Typography>
      <Typography sx={{ mt: 1, color: "text.secondary", textWrap: "balance" }}>
        You can now use your Zelvanti on this device. Changes will automatically sync across all
        your devices.
      </Typography>
      <Button
        autoFocus
        variant="contained"
        size="large"
        disabled={loading}
        onClick={() => onSubmit()}
        sx={{ mt: 4 }}
      >
        Login to Zelvanti
      </Button>
    </Box>
  );
}
