/** Plain stand-ins for screens that aren't built yet; each takes what its successor will take. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import TextField from "@mui/material/TextField";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { useNavigate } from "react-router";
import type { OnboardingPath } from "../../common/records/onboarding";
import type { BiometricType } from "../../common/records/security";
import { desktopBridge } from "./bridge/desktop-shell";
import type { Logout } from "./session";
import type { ResumeStep } from "./start-state";

export interface LoginNotice {
  title: string;
  body: string;
}

interface LoginProps {
  onAuthenticated(): void;
  /** Absent: the screen asks by itself; null: the device offers nothing. */
  biometricType?: BiometricType;
  notice?: LoginNotice | null;
}

export function LoginScreenWithLanding({ onAuthenticated, notice }: LoginProps) {
  const navigate = useNavigate();
  const [password, setPassword] = useState("");
  const unlock = async () => {
    if (!(await desktopBridge()?.api.security.verifyPassword(password))) return;
    onAuthenticated();
    navigate("/", { replace: true });
  };
  return (
    <Box component="form" action={unlock} sx={centred}>
      {notice && <Typography>{`${notice.title}. ${notice.body}`}</Typography>}
      <TextField
        label="Master password"
        type="password"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      <Button type="submit" variant="contained">
        Unlock
      </Button>
    </Box>
  );
}

interface OnboardingProps {
  onComplete(): void;
  initialStepId: ResumeStep;
  initialPath: OnboardingPath;
}

export function OnboardingFlow({ initialStepId }: OnboardingProps) {
  return (
    <Box sx={centred}>
      <Typography variant="h2" component="h1">
        Welcome to Zelvanti
      </Typography>
      <Typography variant="body2">First run: {initialStepId}</Typography>
    </Box>
  );
}

export function ClosingSessionOverlay({ open }: { open: boolean }) {
  return (
    <Dialog open={open} aria-label="Signing out">
      <DialogContent>Signing out</DialogContent>
    </Dialog>
  );
}

export function SyncStatusIndicator(_: { isCompact: boolean }) {
  return null;
}

export function ReadOnlyPill(_: { isCompact: boolean; onLogout: Logout }) {
  return null;
}

export function UpdatePill() {
  return null;
}

const centred = {
  minHeight: "100vh",
  display: "grid",
  placeContent: "center",
  justifyItems: "center",
  gap: 2,
} as const;
