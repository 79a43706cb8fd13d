/** The household chooses the one password that everything else hangs on. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import LinearProgress from "@mui/material/LinearProgress";
import Typography from "@mui/material/Typography";
import { type SubmitEvent, useRef, useState } from "react";
import { track } from "../../shell/analytics";
import { PasswordField } from "../../shell/fields/password-field";
import { useFocusAfter } from "../../shell/focus-return";
import { PASSWORD_MIN_LENGTH } from "../password-length";
import { StepPage } from "./step-page";
import type { OnboardingStepProps } from "./step-props";
import { WINDOWS_VAULT_SETUP_ERROR, WindowsVaultSetupAlert } from "./windows-vault";

const SECURITY_LINES = [
  "Your data is protected by a unique encryption key derived from your Master Password. Master Password itself is never stored or transmitted anywhere.",
  "If you forget the password, you can reset access only from this app on this device.",
  "If you lose both password and access to this device, your data cannot be recovered",
];

/** Why the core needn't be asked yet. The password stays as it was typed, blanks and all. */
export function findPasswordFault(password: string, confirmation: string): string | null {
  if (password.length < PASSWORD_MIN_LENGTH) {
    return `Password must be at least ${PASSWORD_MIN_LENGTH} characters.`;
  }
  return password === confirmation ? null : "Passwords do not match.";
}

interface MasterPasswordStepProps extends OnboardingStepProps<string> {
  /** Takes the wizard's error away. */
  clearError(): void;
}

export function MasterPasswordStep(props: MasterPasswordStepProps) {
  const { onSubmit, onBack, loading, error, clearError } = props;
  const [password, setPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  const [fault, setFault] = useState<string | null>(null);
  const passwordField = useFocusAfter<HTMLInputElement>(loading);
  const confirmationField = useRef<HTMLInputElement>(null);
  const differs = confirmation !== "" && confirmation !== password;

  const submit = async (event: SubmitEvent) => {
    event.preventDefault();
    if (loading) return;
    track("onboarding_create_password");
    const found = findPasswordFault(password, confirmation);
    setFault(found);
    if (!found) return onSubmit(password);
    const isTooShort = password.length < PASSWORD_MIN_LENGTH;
    (isTooShort ? passwordField : confirmationField).current?.focus();
  };

  /** What was wrong may be mended by now; a missing security chip isn't, by no other password. */
  const changes = (set: (text: string) => void) => (text: string) => {
    set(text);
    setFault(null);
    if (error !== WINDOWS_VAULT_SETUP_ERROR) clearError();
  };

  return (
    <StepPage
      title="Create your Master Password"
      subhead="Master Password protects everything in Zelvanti. Make it strong and memorable."
    >
      <Box component="form" noValidate onSubmit={submit} sx={{ maxWidth: 450 }}>
        <PasswordField
          label="Master Password"
          required
          autoFocus
          autoComplete="new-password"
          eyeShows="state"
          inputRef={passwordField}
          value={password}
          onChange={changes(setPassword)}
        />
        <PasswordLength length={password.length} />
        <PasswordField
          label="Confirm Master Password"
          required
          autoComplete="new-password"
          eyeShows="state"
          inputRef={confirmationField}
          value={confirmation}
          onChange={changes(setConfirmation)}
          error={differs}
          helperText={differs ? "Passwords do not match" : " "}
        />
        <Box sx={{ mt: 1 }}>
          <Refusal fault={fault} error={error} />
        </Box>
        <Box
          sx={{ mt: 2, display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 2 }}
        >
          {onBack && (
            <Button variant="outlined" size="large" disabled={loading} onClick={onBack}>
              Back
            </Button>
          )}
          <Button
            type="submit"
            variant="contained"
            size="large"
            disabled={loading}
            sx={{ ml: "auto", minWidth: 224 }}
          >
            {loading ? "Setting up..." : "Create Master Password"}
          </Button>
        </Box>
      </Box>
      <Box component="ul" sx={notes}>
        {SECURITY_LINES.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </Box>
    </StepPage>
  );
}

function PasswordLength({ length }: { length: number }) {
  const isEnough = length >= PASSWORD_MIN_LENGTH;
  const color = isEnough ? "success" : "error";
  return (
    <Box sx={{ mt: 1, mb: 3 }}>
      <LinearProgress
        variant="determinate"
        aria-label="Password length"
        value={Math.min(100, (length / PASSWORD_MIN_LENGTH) * 100)}
        color={color}
        sx={{ borderRadius: 1, backgroundColor: "divider" }}
      />
      <Typography
        variant="caption"
        component="p"
        // Nothing is wrong yet with a field that nobody has touched.
        sx={{ mt: 0.5, color: length > 0 ? `${color}.dark` : undefined }}
      >
        {isEnough ? "Strong" : `At least ${PASSWORD_MIN_LENGTH} characters`}
      </Typography>
    </Box>
  );
}

function Refusal({ fault, error }: { fault: string | null; error: string | null }) {
  if (!fault && error === WINDOWS_VAULT_SETUP_ERROR) return <WindowsVaultSetupAlert />;
  const text = fault ?? error;
  return text && <Alert severity="error">{text}</Alert>;
}

const notes = {
  mt: 5,
  mb: 0,
  pt: 3,
  pl: 2.5,
  display: "grid",
  gap: 1,
  borderTop: 1,
  borderColor: "divider",
  typography: "body2",
} as const;
