/** Why nothing can be changed just now, in the words of the title bar and of the dialog behind it. */
import {
  type AppModeSnapshot,
  FILES_LOCKED,
  type GateStatus,
  isAppOutdated,
  isDataUpToDateChecking,
  isGateAtWork,
  isSchemaMigrating,
  isSettledReadOnly,
  isSyncLockConnecting,
} from "../../../common/records/app-mode";
import { DRIVE_UNREACHABLE } from "../../../common/records/security";
import { isSignInFailure } from "../../../common/sign-in";
import type { IconName } from "../../shell/icons";
import { driveFailureText } from "../../shell/status/backup-status";
import { CONNECTING_TO_DRIVE } from "../../shell/status/read-only";
import { supportBodyAbout } from "../../shell/support/support-body";

/**
 * One finished set of words for two places: the pill takes its label and tooltip, the dialog its
 * title, body and action. Because both read the same object, they can't contradict each other.
 */
export interface ReadOnlyFeedback {
  kind: ReadOnlyKind;
  icon: IconName;
  pillLabel: string;
  tooltip: string;
  title: string;
  /** Empty when the dialog says it in a sentence about the device named below. */
  body: string;
  /**
   * Either absent or a trimmed, non-empty name. It comes with an empty body, since the dialog then
   * has to write the sentence that holds the name.
   */
  emphasisName?: string;
  /**
   * The dialog picks its buttons by this and not by the kind, so one kind can offer different ways
   * out, as "refused" does.
   */
  action: ReadOnlyAction;
}

/**
 * These are also the keys of FEEDBACK, so a new kind doesn't compile until it has words there. The
 * dialog starts afresh whenever the kind changes.
 */
export type ReadOnlyKind =
  | "acquiring"
  | "free"
  | "locked"
  | "offline"
  | "refused"
  | "checking"
  | "signInRequired"
  | "passwordChanged"
  | "dataUpToDateFailed"
  | "migrating"
  | "appOutdated"
  | "failed";

/** What the user can do about it. */
export type ReadOnlyAction =
  | "none"
  | "retry"
  | "reconnect"
  | "retryDataUpToDate"
  | "updatePassword"
  | "signOutAndLogIn"
  | "checkForUpdates"
  | "contactSupport";

/**
 * The two left out are added by feedback(): the kind is the key itself, and the title is the same
 * for all.
 */
type Words = Omit<ReadOnlyFeedback, "kind" | "title">;

/**
 * Two bodies are empty on purpose. For "locked" the dialog writes sentences around the device's
 * name, and for "refused" the reason itself is put in by refusedFeedback. Some tooltips serve the
 * short labels of connectingPresentationFor as well.
 */
const FEEDBACK: Record<ReadOnlyKind, Words> = {
  acquiring: {
    icon: "wifi-off",
    pillLabel: "Read only",
    tooltip: "Zelvanti is read only",
    body: "Zelvanti is still connecting to Google Drive. This usually takes a few seconds — no action needed.",
    action: "none",
  },
  free: {
    icon: "clock",
    pillLabel: "Read only",
    tooltip: "No other device is editing now. Zelvanti continues here within a minute.",
    body: "No other device is editing now. Zelvanti continues here within a minute.",
    action: "retry",
  },
  locked: {
    icon: "lock",
    pillLabel: "Read only",
    tooltip: "Zelvanti is open on another device. Click for details.",
    body: "",
    action: "retry",
  },
  offline: {
    icon: "wifi-off",
    pillLabel: "Read only",
    tooltip: "Zelvanti is read only. Can't reach Drive.",
    body: DRIVE_UNREACHABLE,
    action: "retry",
  },
  refused: {
    icon: "alert-triangle",
    pillLabel: "Read only",
    tooltip: "Zelvanti is read only. Click for details.",
    body: "",
    action: "retry",
  },
  checking: {
    icon: "clock",
    pillLabel: "Checking",
    tooltip: "Checking whether this device has the latest data. This usually takes a few seconds.",
    body: "Zelvanti is checking whether this device has the latest data. This usually takes a few seconds — no action needed.",
    action: "none",
  },
  signInRequired: {
    icon: "log-out",
    pillLabel: "New changes",
    tooltip:
      "New changes from another device. Finish update, then log in again to see the latest data.",
    body: "You have new changes from another device. Finish update, then log in again to see the latest data.",
    action: "signOutAndLogIn",
  },
  passwordChanged: {
    icon: "key",
    pillLabel: "Password changed",
    tooltip: "Your master password was changed on another device. Click to enter new password.",
    body: "Your master password was changed on another device. Enter the new password to continue.",
    action: "updatePassword",
  },
  dataUpToDateFailed: {
    icon: "cloud-alert",
    pillLabel: "Read only",
    tooltip:
      "Zelvanti couldn't verify if you have new changes from another device. Click for details.",
    body: "Zelvanti couldn't verify if you have new changes from another device. Your data on this device may not be the latest. Check your connection and try again.",
    action: "retryDataUpToDate",
  },
  migrating: {
    icon: "clock",
    pillLabel: "Updating",
    tooltip: "Updating your database schema. This usually takes a few seconds.",
    body: "Zelvanti is finishing an update to your database schema on this device. This usually takes a few seconds — no action needed.",
    action: "none",
  },
  appOutdated: {
    icon: "download",
    pillLabel: "Update Zelvanti",
    tooltip: "A new version of Zelvanti is available. Update now.",
    body: "A new version of Zelvanti is available. Update Zelvanti to start making changes on this device.",
    action: "checkForUpdates",
  },
  failed: {
    icon: "alert-triangle",
    pillLabel: "Read only",
    tooltip: "Zelvanti couldn't finish updating your database schema. Contact support.",
    body: "Zelvanti ran into a problem updating your database schema on this device. No data was changed. Please contact support for help.",
    action: "contactSupport",
  },
};

/** Most often only the last edits, but a year's work when somebody has emptied the drive. */
const LACKS_OWN_EDITS =
  "The latest data may lack some of what was entered on this device. All that is here now stays in a file in the vault folder.";

/**
 * A name counts only if something is left after trimming: " Laptop " gives emphasisName "Laptop"
 * and an empty body, while "  " or no name at all leaves the general words of the kind.
 */
function feedback(kind: ReadOnlyKind, deviceName?: string): ReadOnlyFeedback {
  // The spread makes a new object each time, so callers may replace the body or the action without
  // touching the table.
  const words = { kind, title: "Zelvanti is read only", ...FEEDBACK[kind] };
  const emphasisName = deviceName?.trim();
  return emphasisName ? { ...words, body: "", emphasisName } : words;
}

/** The connection isn't to blame: the reason stands there as it is. */
function refusedFeedback(reason: string): ReadOnlyFeedback {
  // The reason goes through driveFailureText for showing, but the checks below compare the raw
  // reason, as the shared helpers expect it.
  const words = { ...feedback("refused"), body: driveFailureText(reason) };
  if (reason === FILES_LOCKED) return { ...words, action: "none" };
  // Three outcomes: no button for locked files, a new sign-in for a failed one, and for the rest
  // the "retry" that the table gives.
  return isSignInFailure(reason) ? { ...words, action: "reconnect" } : words;
}

/**
 * Shaped like an entry of FEEDBACK, so that the tooltip can be taken from either in the same way.
 */
const CONNECTING = { tooltip: CONNECTING_TO_DRIVE };

/** A short word for what passes by itself, most often within seconds. */
export function connectingPresentationFor(
  snapshot: AppModeSnapshot,
): { label: string; tooltip: string } | null {
  // The first stage that matches gives the label, so the order of these three checks decides if
  // more than one should apply.
  if (isSchemaMigrating(snapshot)) {
    return { label: "Updating", tooltip: FEEDBACK.migrating.tooltip };
  }
  if (isDataUpToDateChecking(snapshot)) {
    return { label: "Checking", tooltip: FEEDBACK.checking.tooltip };
  }
  if (isSyncLockConnecting(snapshot)) {
    // A lock that nobody holds is still "Connecting" in the title bar; only the tooltip tells that
    // it is about to be taken.
    const { tooltip } = snapshot.gates.syncLock?.isFree ? FEEDBACK.free : CONNECTING;
    return { label: "Connecting", tooltip };
  }
  // Null also covers what is settled, which pillPresentationFor answers, and a snapshot in which
  // no gate has reported yet.
  return null;
}

/** What stays in the title bar until somebody acts on it. */
export function pillPresentationFor(snapshot: AppModeSnapshot): ReadOnlyFeedback | null {
  // Takes the dialog's words unchanged, so a click on the pill explains the very thing that the
  // pill says.
  return isSettledReadOnly(snapshot) ? feedbackPresentationFor(snapshot) : null;
}

/** The explanation for the dialog, which also has words for what passes by itself. */
export function feedbackPresentationFor(snapshot: AppModeSnapshot): ReadOnlyFeedback | null {
  // From here on the order of the checks matters: an outdated application comes first, then a
  // refusal, then the gate that blocks, with the lock as the last resort.
  if (snapshot.mode === "read_write") return null;
  const { gates, primaryBlockingGate } = snapshot;
  // Such an application gives the edit lock back; that isn't what keeps it from editing.
  if (isAppOutdated(snapshot)) return feedback("appOutdated");
  // The empty object stands in when no blocking gate is named or that gate hasn't reported; the
  // refusal is then simply undefined.
  const { refusal } = (primaryBlockingGate && gates[primaryBlockingGate]) ?? {};
  // Comes before the gates' own words, so a failed schema update with the refusal "Full." is shown
  // as "refused" and not as "failed". While things are still moving, a refusal is passed over.
  if (refusal && isSettledReadOnly(snapshot)) return refusedFeedback(refusal);
  if (primaryBlockingGate === "dataUpToDate") return dataUpToDateFeedbackFor(gates.dataUpToDate);
  if (primaryBlockingGate === "schemaCompatible") return schemaFeedbackFor(gates.schemaCompatible);
  // Undefined when no blocking gate is named or the lock hasn't reported; both end in "acquiring"
  // below.
  const lock = primaryBlockingGate && gates.syncLock;
  // Must come before the holder's name and the fallback: a free lock can be in the state "blocked"
  // too, and would otherwise be shown as "offline".
  if (lock?.isFree) return feedback("free");
  if (!lock || isGateAtWork(snapshot, "syncLock")) return feedback("acquiring");
  // Without a usable name nobody can be pointed to, so a blocked lock with the holder "  " reads
  // as "offline", and so does a released one.
  return lock.holderDeviceName?.trim()
    ? feedback("locked", lock.holderDeviceName)
    : feedback("offline");
}

/**
 * Any state not named here, and a gate that hasn't reported, ends as "checking", which asks
 * nothing of the user.
 */
function dataUpToDateFeedbackFor(status?: GateStatus<"dataUpToDate">): ReadOnlyFeedback {
  if (status?.state === "signInRequired") {
    const words = feedback("signInRequired");
    // The blank line between the two texts shows only because the dialog's paragraphs keep line
    // breaks.
    return status.lacksOwnEdits ? { ...words, body: `${words.body}\n\n${LACKS_OWN_EDITS}` } : words;
  }
  if (status?.state === "passwordChanged") {
    return feedback("passwordChanged", status.sourceDeviceName);
  }
  if (status?.state === "appOutdated") return feedback("appOutdated");
  return feedback(status?.state === "failed" ? "dataUpToDateFailed" : "checking");
}

/**
 * Only "failed" is bad news here; a gate that hasn't reported has its turn still to come and reads
 * as "migrating".
 */
function schemaFeedbackFor(status?: GateStatus<"schemaCompatible">): ReadOnlyFeedback {
  return feedback(status?.state === "failed" ? "failed" : "migrating");
}

/** What support needs to know after a failed update of the database; the user writes above it. */
export function buildSchemaFailureSupportBody(appVersion: string, schemaVersion: number | null) {
  // A schema version of null, when it couldn't be told, is written as "unknown", so the sentence
  // stays whole.
  return supportBodyAbout(
    "Zelvanti couldn't finish a database schema update on this device (schema migration failed)." +
      ` No data was changed or lost. App v${appVersion}, local schema v${schemaVersion ?? "unknown"}.`,
  );
}
