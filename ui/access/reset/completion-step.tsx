/** Shows how the new password reaches the drives and this computer, and leads back to the login. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Divider from "@mui/material/Divider";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { DriveSyncEntry, SyncStatus } from "../../../common/records/backup";
import type { PasswordResetAnswer } from "../../../common/records/security";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { driveFailureText } from "../../shell/status/backup-status";
import { withPictographs } from "../../shell/theme/pictographs";
import { type Phase, useCompletion } from "./completion";
import { trackPasswordResetCompleted } from "./reset-events";
import { StepButtons } from "./step-parts";

/**
 * The countdown starts here and drops by one a second, so the login comes back by itself about ten
 * seconds after the reset is complete.
 */
const COMPLETE_COUNTDOWN_SECONDS = 10;

interface PasswordResetSuccessProps {
  resetResult: PasswordResetAnswer;
  onComplete(): void;
  onCancel(): void;
  /** The core can clean up while the person still reads. */
  onStartCleanup(): void;
}

/**
 * The phase from useCompletion decides which one of three controls stands under the panel: the
 * countdown button when completed, Cancel and Try Again when failed, and a disabled button with a
 * spinner for the two phases still at work. The panel itself stays mounted through all of them, so
 * its aria-live region can announce each change of text.
 */
export function PasswordResetSuccess(props: PasswordResetSuccessProps) {
  const { resetResult, onComplete, onCancel, onStartCleanup } = props;
  // The message of the earlier answer is only the first text. The hook replaces it as the commit
  // ends or a retry begins, so later texts must come from here and not from resetResult.
  const { phase, message, status, tryAgain } = useCompletion(resetResult.passwordReset.message);

  // The event takes the status held at this moment, so it has to go out before onComplete lets the
  // parent take this step away.
  const complete = () => {
    trackPasswordResetCompleted(status);
    onComplete();
  };

  return (
    <>
      <Header phase={phase} />
      <Box sx={panel} aria-live="polite">
        <Typography>{driveFailureText(message)}</Typography>
        <Box sx={{ display: "grid", gap: 1, my: 2 }}>
          <Indicator label="🖥️ Desktop app" state={desktopState(phase)} />
          <Indicator label="🌐 Web app" state={webState(phase, status)} />
        </Box>
        <Divider />
        <Typography variant="body2" sx={{ my: 2 }}>
          {statusSentence(phase, status)}
        </Typography>
        <Box sx={{ display: "grid", gap: 1.5 }}>
          {status?.emails.map((drive) => (
            <Drive key={drive.emailId} drive={drive} />
          ))}
        </Box>
      </Box>
      {phase === "completed" && <BackToLogin onStart={onStartCleanup} onComplete={complete} />}
      {phase === "failed" && (
        <StepButtons onCancel={onCancel}>
          <Button autoFocus variant="contained" size="large" onClick={tryAgain}>
            Try Again
          </Button>
        </StepButtons>
      )}
      {(phase === "in_progress" || phase === "committing") && (
        <Button
          fullWidth
          disabled
          variant="contained"
          size="large"
          startIcon={<CircularProgress size={16} color="inherit" />}
        >
          Finishing...
        </Button>
      )}
    </>
  );
}

/**
 * It is mounted only in the completed phase, so mounting is what starts both the cleanup and the
 * countdown. A click and the end of the countdown lead to the same complete, whichever comes
 * first.
 */
function BackToLogin({ onStart, onComplete }: { onStart(): void; onComplete(): void }) {
  const [secondsLeft, setSecondsLeft] = useState(COMPLETE_COUNTDOWN_SECONDS);
  // A ref holds at once, where state would wait for the next render. After a click the countdown
  // goes on for as long as the button is mounted, and this keeps its end from calling onComplete a
  // second time.
  const isDone = useRef(false);
  const complete = () => {
    if (isDone.current) return;
    isDone.current = true;
    onComplete();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the reset is complete
  useEffect(onStart, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once per second
  useEffect(() => {
    // At zero no further timer is set, which ends the chain. complete returns nothing, so the
    // effect has no cleanup in this case.
    if (secondsLeft === 0) return complete();
    // Each timer covers one step: at 10 it sets 9, the changed value runs the effect again, and
    // that sets the timer for 8. The cleanup clears a pending timer on unmounting, so nothing
    // fires once the step is gone.
    const timer = setTimeout(() => setSecondsLeft(secondsLeft - 1), 1000);
    return () => clearTimeout(timer);
  }, [secondsLeft]);
  return (
    <Button
      fullWidth
      autoFocus
      variant="contained"
      size="large"
      onClick={complete}
      sx={{ fontVariantNumeric: "tabular-nums" }}
    >
      {secondsLeft > 0 ? `Back to Login (${secondsLeft})` : "Back to Login"}
    </Button>
  );
}

// --- how it stands -------------------------------------------------------------------------------

const HEADERS: Record<
  Phase,
  { title: string; color: "info" | "success" | "error"; icon?: IconName }
> = {
  in_progress: { title: "Password Reset In Progress", color: "info" },
  committing: { title: "Finishing Password Reset", color: "info" },
  completed: { title: "Password Reset Complete", color: "success", icon: "check" },
  failed: { title: "Password Reset Couldn't Finish", color: "error", icon: "x" },
};

/**
 * A phase without an icon in HEADERS is one still at work, and gets the spinner instead. The
 * spinner is hidden from screen readers because the title beside it says the same.
 */
function Header({ phase }: { phase: Phase }) {
  const { title, color, icon } = HEADERS[phase];
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1.5, mb: 3 }}>
      <Box sx={[badge, { backgroundColor: `${color}.main` }]}>
        {icon ? (
          <MinimalistIcon name={icon} size="base" />
        ) : (
          <CircularProgress size={18} color="inherit" aria-hidden />
        )}
      </Box>
      <Typography variant="h3" component="h1" sx={{ color: `${color}.dark` }}>
        {title}
      </Typography>
    </Box>
  );
}

/**
 * Both rows are reduced to these three states, though one follows the phase alone and the other
 * also the drives.
 */
type IndicatorState = "done" | "failed" | "running";

function Indicator({ label, state }: { label: string; state: IndicatorState }) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", justifyContent: "space-between", gap: 2 }}>
      <Typography sx={{ fontWeight: "fontWeightMedium", ...withPictographs }}>{label}</Typography>
      {state === "running" && <CircularProgress size={16} aria-label="In progress" />}
      {state === "done" && <Mark name="check" color="success.main" label="Done" />}
      {state === "failed" && <Mark name="x" color="error.main" label="Failed" />}
    </Box>
  );
}

/**
 * The icon and its color carry the whole meaning, so the box takes the role of an image and the
 * label says it in words.
 */
function Mark({ name, color, label }: { name: IconName; color: string; label: string }) {
  return (
    <Box role="img" aria-label={label} sx={{ display: "flex", flexShrink: 0, color }}>
      <MinimalistIcon name={name} size="sm" />
    </Box>
  );
}

/**
 * Only the phase counts here. While it is committing this row still runs and the web row is
 * already done, because the drives come first and this computer last.
 */
function desktopState(phase: Phase): IndicatorState {
  if (phase === "completed") return "done";
  return phase === "failed" ? "failed" : "running";
}

/** Web access reads the backup in the drives. */
export function webState(phase: Phase, status: SyncStatus | null): IndicatorState {
  // The phase is asked before the drives: their states matter only while it is in_progress.
  if (phase === "completed" || phase === "committing") return "done";
  if (phase === "failed") return "failed";
  // No status yet counts as running, not as a failure. An overall "syncing" also wins over single
  // drives, so one that has already failed doesn't turn the row to failed while others are still
  // being written.
  if (!status || status.status === "syncing") return "running";
  // This has to come before the next line: every is true for an empty list, and a vault without
  // drives would show as done.
  if (status.emails.length === 0) return "failed";
  if (status.emails.every((drive) => drive.status === "synced")) return "done";
  // One drive synced and one in error gives failed. One synced and one in neither state gives
  // running.
  return status.emails.some((drive) => drive.status === "error") ? "failed" : "running";
}

/**
 * Only committing has a sentence of its own. The other phases are described by the drives, so the
 * sentence under a failed or completed reset still tells how the upload went.
 */
export function statusSentence(phase: Phase, status: SyncStatus | null): string {
  if (phase === "committing") {
    return "Your drives are updated. Finalizing this device. This usually takes a few seconds.";
  }
  if (!status) return "Loading...";
  // The empty list is dealt with before the every further down, which would be true for it and
  // report a failed sync to drives that don't exist.
  if (status.emails.length === 0) {
    return "You don't have any backup emails set up. Cloud backup is required for web access.";
  }
  if (status.status === "synced") return "Your backup has been synced to all cloud drives.";
  if (status.status === "syncing") return "Your backup is being synced to cloud drives.";
  if (status.emails.every((drive) => drive.status === "error")) {
    return "Your backup could not be synced to any cloud drives.";
  }
  // What is left is an overall status that is neither synced nor syncing, with at least one drive
  // not in error. With two drives, one synced and one in error, the sentence lands here.
  return "Some drives synced successfully, others failed.";
}

/**
 * It is partial on purpose of the lookup in Drive: a status without an entry falls back to
 * PENDING, so a new status needs no entry to be shown.
 */
const DRIVE_MARKS: Partial<
  Record<DriveSyncEntry["status"], { icon: IconName; color: string; text: string }>
> = {
  synced: { icon: "check", color: "success.main", text: "Synced" },
  error: { icon: "x", color: "error.main", text: "Sync failed" },
};
/**
 * The const assertion keeps the icon a literal type. Widened to string it would not pass as an
 * IconName.
 */
const PENDING = { icon: "cloud-upload", color: "text.secondary", text: "Pending" } as const;

function Drive({ drive }: { drive: DriveSyncEntry }) {
  const { icon, color, text } = DRIVE_MARKS[drive.status] ?? PENDING;
  const isSyncing = drive.status === "syncing";
  // While the drive is syncing there is no line at all, since the labelled spinner says it.
  // Otherwise the drive's own error text takes the place of the general one, so "Sync failed"
  // shows only when no syncError came with it.
  let line: ReactNode = isSyncing ? null : text;
  if (drive.syncError && !isSyncing) {
    line = <Box sx={{ color: "error.dark" }}>{driveFailureText(drive.syncError)}</Box>;
  }
  return (
    <Box sx={{ display: "flex", gap: 1.5 }}>
      <Box sx={{ pt: 0.5, color, lineHeight: 0 }}>
        {isSyncing ? (
          <CircularProgress size={16} aria-label="Syncing" />
        ) : (
          <MinimalistIcon name={icon} size="sm" />
        )}
      </Box>
      <Box sx={{ minWidth: 0 }}>
        <Typography variant="body2" sx={{ color: "text.primary", overflowWrap: "anywhere" }}>
          {drive.email}
        </Typography>
        {line && (
          <Typography variant="caption" component="div">
            {line}
          </Typography>
        )}
      </Box>
    </Box>
  );
}

/**
 * The fixed size and flexShrink keep the badge round when a long title presses on it.
 */
const badge = {
  flexShrink: 0,
  width: 32,
  height: 32,
  display: "grid",
  placeItems: "center",
  borderRadius: "50%",
  color: "common.white",
} as const;

const panel = { p: 2.5, mb: 3, borderRadius: 2, border: 1, borderColor: "divider" } as const;
