/** Explains why the vault can't be changed, and offers the one thing that can end it. */
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import { type ReactNode, useState } from "react";
import { useNavigate } from "react-router";
import type { AppModeSnapshot } from "../../../common/records/app-mode";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { getAppVersion, getDbSchemaVersion } from "../../shell/bridge/readers";
import { PasswordField } from "../../shell/fields/password-field";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { LeaveQuestion } from "../../shell/leave-question";
import { openContactSupport } from "../../shell/links";
import { leavePage } from "../../shell/page/unsaved-work";
import { useSnackbar } from "../../shell/snackbar";
import { trackReadOnlyDialogAction } from "../../shell/status/family-sharing-events";
import type { Logout } from "../session";
import { backupStatusService } from "../sync/backup-status-service";
import { useReconnect } from "../sync/use-reconnect";
import {
  buildSchemaFailureSupportBody,
  type ReadOnlyAction,
  type ReadOnlyFeedback,
} from "./feedback";

/**
 * The caller owns the reason and whether the dialog is open; the dialog itself only remembers
 * which reason it is working on.
 */
interface ReadOnlyDialogProps {
  feedback: ReadOnlyFeedback;
  open: boolean;
  onClose(): void;
  /** Reads the mode anew; the dialog closes by itself once the vault can be changed. */
  refresh(): Promise<AppModeSnapshot | undefined>;
  /** The next reason opens the dialog by itself, even if it is the last one again. */
  allowReopening(): void;
  /**
   * Called by FinishUpdate alone, and only after the downloaded data has been applied.
   */
  onLogout: Logout;
}

/** What must not be left half-done. */
const HOLDS_THE_DIALOG: ReadOnlyAction[] = ["updatePassword", "signOutAndLogIn"];

/**
 * Shows the frame and title, and leaves the rest to the remedy for the reason's action. What isn't
 * needed here (refresh, allowReopening, onLogout) passes through in `further`.
 */
export function ReadOnlyDialog({ feedback, open, onClose, ...further }: ReadOnlyDialogProps) {
  // While the core works on it, the reason changes several times; only what it comes to counts.
  const [running, setRunning] = useState<ReadOnlyFeedback | null>(null);
  // Say a retry starts at "locked" and the reason turns to "checking" meanwhile: the dialog keeps
  // showing "locked". Once the work ends it takes the reason of that moment, and a different kind
  // gives a fresh Remedy through its key.
  const shown = running ?? feedback;
  // Holds only while the work runs; before the button is pressed the dialog can be closed as
  // usual. Without onClose, Escape and a click beside the dialog do nothing; the Close button is
  // held by isCloseDisabled.
  const mustStay = running !== null && HOLDS_THE_DIALOG.includes(running.action);
  return (
    <Dialog
      open={open}
      onClose={mustStay ? undefined : onClose}
      maxWidth="xs"
      fullWidth
      aria-labelledby="read-only-title"
    >
      <DialogTitle id="read-only-title" sx={{ display: "flex", alignItems: "center", gap: 1.5 }}>
        <MinimalistIcon name={shown.icon} size="md" />
        {shown.title}
      </DialogTitle>
      {/* Another reason is another conversation: nothing typed or failed before belongs to it. */}
      <Remedy
        key={shown.kind}
        {...further}
        feedback={shown}
        onClose={onClose}
        isRunning={running !== null}
        setRunning={(isRunning) => setRunning(isRunning ? shown : null)}
      />
    </Dialog>
  );
}

/**
 * `open` stays with the frame. Whether work is running is kept up there too, because it also
 * decides which reason is shown and whether the dialog may be closed.
 */
interface RemedyProps extends Omit<ReadOnlyDialogProps, "open"> {
  isRunning: boolean;
  /**
   * True freezes the reason that is shown, false lets go of it. Each remedy that sets true resets
   * it in a finally block, or the dialog would be stuck on an old reason.
   */
  setRunning(isRunning: boolean): void;
}

function Remedy(props: RemedyProps) {
  // Chosen by action, because a "refused" may call for a retry, a new sign-in or nothing at all.
  switch (props.feedback.action) {
    case "retry":
    case "retryDataUpToDate":
      return <TryAgain {...props} />;
    case "reconnect":
      return <Reconnect {...props} />;
    case "updatePassword":
      return <EnterNewPassword {...props} />;
    case "signOutAndLogIn":
      return <FinishUpdate {...props} />;
    case "checkForUpdates":
      return <CheckForUpdates {...props} />;
    case "contactSupport":
      return <ContactSupport {...props} />;
    // Only "none" gets here: the reason and a Close button.
    default:
      return <Explanation {...props} />;
  }
}

/**
 * Serves both kinds of retry, which differ only in the name of the usage event. "locked" gets its
 * sentences here as well, and a way to the list of devices.
 */
function TryAgain({ feedback, onClose, refresh, isRunning, setRunning }: RemedyProps) {
  const navigate = useNavigate();

  const retry = async () => {
    const appMode = desktopBridge()?.api.appMode;
    // Without the desktop bridge there is nobody to ask, so the button does nothing and no event
    // goes out.
    if (!appMode) return;
    trackReadOnlyDialogAction(feedback.action === "retry" ? "try_again" : "retry_data_up_to_date");
    setRunning(true);
    try {
      // The answer tells whether the vault can be changed now. If it can't, the dialog stays open
      // and shows whatever the reason has become.
      const { canWrite } = await appMode.ensureReady({ resume: true });
      // Read anew before closing, so that the rest of the window knows the new mode by then. If
      // this fails, the catch below skips the closing.
      await refresh();
      if (canWrite) onClose();
    } catch (error) {
      logger.error("ReadOnlyPill: ensureReady retry failed", error);
    } finally {
      setRunning(false);
    }
  };

  const goToDevices = () => {
    trackReadOnlyDialogAction("cant_access_device");
    onClose();
    // The category travels in the router's state and not in the path.
    navigate("/settings", { state: { category: "devices" } });
  };

  // The body of "locked" is empty, so its text comes from the children; the other kinds have
  // theirs in feedback.body.
  return (
    <Explanation
      feedback={feedback}
      onClose={onClose}
      action={{
        label: isRunning ? "Trying…" : "Try again",
        icon: "refresh",
        disabled: isRunning,
        run: retry,
      }}
    >
      {feedback.kind === "locked" && (
        <>
          <Paragraph>
            It looks like you’re signed in on <strong>{feedback.emphasisName}</strong>. Only one
            device can add or edit at a time.
          </Paragraph>
          <Paragraph>
            If you want to make changes here, close Zelvanti on that device, then click Try again.
          </Paragraph>
          <Link
            component="button"
            underline="hover"
            disabled={isRunning}
            onClick={goToDevices}
            sx={{ mt: 2, fontSize: "body2.fontSize", fontWeight: "fontWeightMedium" }}
          >
            I can’t access that device
          </Link>
        </>
      )}
    </Explanation>
  );
}

/**
 * Signs in again with the primary account. Unlike TryAgain, it neither reads the mode nor closes
 * the dialog itself.
 */
function Reconnect({ feedback, onClose, isRunning, setRunning }: RemedyProps) {
  const reconnect = useReconnect("ReadOnlyPill");

  const signInAgain = async () => {
    setRunning(true);
    try {
      // Asked for at the press of the button, so the account is the one that is primary now.
      const { emails } = await backupStatusService.getSyncStatus();
      const primary = emails.find(({ isPrimary }) => isPrimary);
      // With no primary account there is nothing to reconnect, and the button just becomes usable
      // again.
      if (primary) await reconnect(primary.emailId);
    } catch (error) {
      logger.error("ReadOnlyPill: Failed to reconnect", error);
    } finally {
      setRunning(false);
    }
  };

  return (
    <Explanation
      feedback={feedback}
      onClose={onClose}
      action={{
        label: isRunning ? "Reconnecting…" : "Reconnect this drive",
        icon: "refresh",
        disabled: isRunning,
        run: signInAgain,
      }}
    />
  );
}

/**
 * For a call that threw, a missing bridge, and a refusal that came without a message of its own.
 */
const UPDATE_FAILED = "Couldn't update the password on this device. Try again.";

/**
 * The password lives only in this component's state. A change of kind mounts a new Remedy, and
 * what was typed goes with the old one.
 */
function EnterNewPassword(props: RemedyProps) {
  const { feedback, onClose, refresh, allowReopening, isRunning, setRunning } = props;
  const { showSnackbar } = useSnackbar();
  const [password, setPassword] = useState("");
  const [error, setError] = useState<string | null>(null);

  const submit = async () => {
    // The Enter key calls this directly and so gets past the disabled button; the same conditions
    // have to be checked again here.
    if (!password || isRunning) return;
    trackReadOnlyDialogAction("update_password");
    setError(null);
    setRunning(true);
    try {
      const answer = await desktopBridge()?.api.appMode.updatePasswordFromCloud({ password });
      // The early return still passes through finally, so the field can be used again, with the
      // text left in it to correct.
      if (!answer?.ok) return setError(answer?.message ?? UPDATE_FAILED);
      // Has to come before the refresh, which may already bring the next reason; otherwise that
      // one might not open the dialog.
      allowReopening();
      showSnackbar("Password updated on this device.", "success");
      // Has its own catch because the password is already accepted by now: a failed reading of the
      // mode must not show up as a failed update.
      await refresh().catch((failure) => {
        logger.error("ReadOnlyPill: getSnapshot after updatePasswordFromCloud failed", failure);
      });
    } catch (failure) {
      logger.error("ReadOnlyPill: updatePasswordFromCloud failed", failure);
      setError(UPDATE_FAILED);
    } finally {
      setRunning(false);
    }
  };

  // With a device's name the body is empty and the sentence stands among the children; without
  // one, the general body says it.
  return (
    <Explanation
      feedback={feedback}
      onClose={onClose}
      isCloseDisabled={isRunning}
      action={{
        label: isRunning ? "Continuing…" : "Continue",
        icon: "key",
        disabled: isRunning || !password,
        run: submit,
      }}
    >
      {feedback.emphasisName && (
        <Paragraph>
          Your master password was changed on <strong>{feedback.emphasisName}</strong>. Enter the
          new password to continue.
        </Paragraph>
      )}
      <PasswordField
        label="New master password"
        autoFocus
        disabled={isRunning}
        value={password}
        onChange={(text) => {
          setPassword(text);
          // The message was about the earlier attempt, so it goes as soon as the text changes.
          setError(null);
        }}
        onKeyDown={(event) => {
          if (event.key === "Enter") submit();
        }}
        error={error !== null}
        helperText={error ?? " "}
        sx={{ mt: 3 }}
      />
    </Explanation>
  );
}

/** The dialog may have opened above another one, in which somebody was typing. */
function isTypedBelow(): boolean {
  // join() puts commas between the selectors, which is the list that :is() takes. The query covers
  // every open dialog, this one included, but this one has no such field while FinishUpdate is
  // shown.
  const fields = ["input[type=text]", "input[type=password]", "textarea", "[contenteditable=true]"];
  const found = document.querySelectorAll(`[role=dialog] :is(${fields.join()})`);
  // Inputs and textareas carry their text in value, editable elements only in textContent. Nothing
  // is trimmed, so a single blank counts as typed.
  return [...found].some((field) => ("value" in field ? field.value : field.textContent));
}

/**
 * The button first looks for typed text in dialogs. If there is some, LeaveQuestion asks before
 * going on; either way `apply` runs by way of leavePage, so the page's unsaved work gets its turn
 * first.
 */
function FinishUpdate(props: RemedyProps) {
  const { feedback, onClose, onLogout, isRunning, setRunning } = props;
  const [hasFailed, setFailed] = useState(false);
  const [isAsking, setAsking] = useState(false);

  // The order is fixed: apply the downloaded data, close the dialog, log out. The log-out ends the
  // session, so nothing that can still fail over the data may come after it.
  const apply = async () => {
    trackReadOnlyDialogAction("sign_out_and_sign_in");
    setFailed(false);
    setRunning(true);
    try {
      const answer = await desktopBridge()?.api.appMode.applyDownloadedCloudData();
      // Also covers a missing bridge, whose answer is undefined. The user stays signed in and sees
      // the line below the buttons.
      if (!answer?.ok) return setFailed(true);
      onClose();
      // The argument tells the log-out what it was for.
      await onLogout("cloud_update");
    } catch (error) {
      logger.error("ReadOnlyPill: apply downloaded cloud data failed", error);
      setFailed(true);
    } finally {
      setRunning(false);
    }
  };

  // Close is blocked while the data is being applied, in step with the frame, which then ignores
  // Escape as well.
  return (
    <Explanation
      feedback={feedback}
      onClose={onClose}
      isCloseDisabled={isRunning}
      action={{
        label: isRunning ? "Updating…" : "Finish update",
        icon: "log-out",
        disabled: isRunning,
        // What can't be stored now could never be.
        run: () => (isTypedBelow() ? setAsking(true) : leavePage(apply)),
      }}
      failure={hasFailed ? "Something went wrong. Try again." : undefined}
    >
      {isAsking && (
        <LeaveQuestion
          called="entry"
          onClose={() => setAsking(false)}
          onLeave={() => leavePage(apply)}
        />
      )}
    </Explanation>
  );
}

/**
 * Does no work of its own: it closes the dialog and leads to the settings, so isRunning isn't
 * needed.
 */
function CheckForUpdates({ feedback, onClose }: RemedyProps) {
  const navigate = useNavigate();
  const check = () => {
    trackReadOnlyDialogAction("check_for_updates");
    onClose();
    navigate("/settings", { state: { category: "updates" } });
  };
  // `as const` keeps "download" as a literal; as a plain string it wouldn't fit IconName.
  const action = { label: "Check for updates", icon: "download", run: check } as const;
  return <Explanation feedback={feedback} onClose={onClose} action={action} />;
}

/**
 * Opens the support form with the facts already filled in.
 */
function ContactSupport({ feedback, onClose }: RemedyProps) {
  const contact = async () => {
    trackReadOnlyDialogAction("contact_support");
    // Closes before the versions are read, so the dialog doesn't stand in the way of the form or
    // wait for the core.
    onClose();
    // Neither version depends on the other, so both are asked for at once.
    const [appVersion, schemaVersion] = await Promise.all([getAppVersion(), getDbSchemaVersion()]);
    // The cursor starts at the top of the body, because the user writes above the prepared text.
    openContactSupport({
      source: "schema_migration_failed",
      category: "Something isn't working",
      initialSubject: "Zelvanti couldn't finish updating my database schema",
      initialBody: buildSchemaFailureSupportBody(appVersion, schemaVersion),
      bodyAutoFocus: "start",
    });
  };
  const action = { label: "Contact support", icon: "alert-triangle", run: contact } as const;
  return <Explanation feedback={feedback} onClose={onClose} action={action} />;
}

interface ExplanationProps {
  feedback: ReadOnlyFeedback;
  onClose(): void;
  /**
   * Set by the two remedies whose actions are in HOLDS_THE_DIALOG; the others may be closed while
   * they run.
   */
  isCloseDisabled?: boolean;
  /**
   * The result of run isn't awaited, so an asynchronous remedy has to deal with its own failures
   * and show its own progress through label and disabled.
   */
  action?: { label: string; icon: IconName; disabled?: boolean; run(): void };
  /**
   * Shown under the buttons and announced at once by screen readers through role="alert".
   */
  failure?: string;
  children?: ReactNode;
}

/** What all of them look like: the reason, a way out, and at most one thing to do about it. */
function Explanation(props: ExplanationProps) {
  const { feedback, onClose, isCloseDisabled, action, failure, children } = props;
  // Only the Close button is counted as "close"; Escape and a click beside the dialog go straight
  // to the frame's onClose.
  const close = () => {
    trackReadOnlyDialogAction("close");
    onClose();
  };
  // An empty body leaves out its paragraph altogether, so the children that replace it start at
  // the top without a gap.
  return (
    <>
      <DialogContent>
        {feedback.body && <Paragraph>{feedback.body}</Paragraph>}
        {children}
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isCloseDisabled} onClick={close}>
          Close
        </Button>
        {action && (
          <Button
            variant="contained"
            disabled={action.disabled}
            onClick={action.run}
            startIcon={<MinimalistIcon name={action.icon} size="sm" />}
          >
            {action.label}
          </Button>
        )}
      </DialogActions>
      {failure && (
        <Typography
          variant="caption"
          role="alert"
          sx={{ px: 3, pb: 2, textAlign: "right", color: "error.dark" }}
        >
          {failure}
        </Typography>
      )}
    </>
  );
}

function Paragraph({ children }: { children: ReactNode }) {
  // "pre-line" keeps the blank line that the warning about missing edits brings in its body. The
  // margin applies only to a paragraph that directly follows another, so a single one has none.
  return (
    <Typography variant="body2" sx={{ whiteSpace: "pre-line", "& + &": { mt: 2 } }}>
      {children}
    </Typography>
  );
}
