/** Why a vault can't be made on a Windows computer whose security chip or sign-in isn't set up. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { APP_CONFIG } from "../../shell/app-config";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { ExternalLink } from "./external-link";

/** Stands where an error's text would stand; screens show the alert below in its place. */
export const WINDOWS_VAULT_SETUP_ERROR = "tpm_and_windows_hello";

const ENABLE_TPM_URL =
  "https://support.microsoft.com/windows/enable-tpm-2-0-on-your-pc-1fd5a332-360d-4f46-a1e7-ae6b0c90645c";
const CONFIGURE_WINDOWS_HELLO_URL =
  "https://support.microsoft.com/windows/configure-windows-hello-dae28983-8242-bb2a-d3d1-87c9d265a5f0";

/**
 * Gives either a sentence to show or the marker for the Windows alert, so a caller must compare
 * the result with `WINDOWS_VAULT_SETUP_ERROR` before it shows it as text. `createVault` makes the
 * same comparison to pick the reason that it tracks.
 */
export function masterPasswordSetupErrorMessage(): string {
  // The platform is read on each call. "win32" is the name for Windows on 64-bit machines too.
  // With "darwin", or with no bridge at all, where the platform is undefined, the plain sentence
  // is returned.
  return desktopBridge()?.platform === "win32"
    ? WINDOWS_VAULT_SETUP_ERROR
    : "Failed to set up master password";
}

/**
 * Takes no props, since its text is the same for each failure on Windows. The paragraphs and links
 * inherit the alert's text colour, so the underline is what sets the links apart from the words
 * around them.
 */
export function WindowsVaultSetupAlert() {
  return (
    <Alert
      severity="error"
      sx={{
        color: "text.primary",
        "& p, & a": { color: "inherit" },
        "& a": { textDecoration: "underline" },
      }}
    >
      <Typography variant="body2" sx={{ fontWeight: "fontWeightBold" }}>
        Couldn't set up your master password.
      </Typography>
      <Typography variant="body2" sx={{ mt: 1 }}>
        On Windows, Zelvanti protects your vault with your PC's security chip (TPM) and Windows
        Hello (a PIN or biometric). Both need to be set up on this device.
      </Typography>
      <Box component="ol" sx={{ my: 1, pl: 2.5, typography: "body2", color: "inherit" }}>
        <li>
          Turn on TPM if it's off (in your PC's firmware / UEFI settings).{" "}
          <ExternalLink href={ENABLE_TPM_URL}>How to enable TPM</ExternalLink>
        </li>
        <li>
          Set up Windows Hello under Settings → Accounts → Sign-in options (a PIN is enough).{" "}
          <ExternalLink href={CONFIGURE_WINDOWS_HELLO_URL}>
            How to set up Windows Hello
          </ExternalLink>
        </li>
      </Box>
      <Typography variant="body2">
        Then try again. If you still need help, contact support at {APP_CONFIG.URLS.SUPPORT_EMAIL}.
      </Typography>
    </Alert>
  );
}
