/**
 * Whether this device may change the vault. Three gates decide it together; the core keeps them, and
 * both sides tell by the same rules a state that passes by itself from one that lasts.
 */
import { isSignInFailure } from "../sign-in";
import type { DevicesStatus } from "./devices";

/** In the order in which they are passed: the first one that isn't open is the one to name. */
export const APP_MODE_GATE_ORDER = ["syncLock", "dataUpToDate", "schemaCompatible"] as const;
export type GateName = (typeof APP_MODE_GATE_ORDER)[number];

export interface GateStates {
  syncLock: "acquiring" | "held" | "blocked" | "released";
  dataUpToDate:
    | "checking"
    | "upToDate"
    | "passwordChanged"
    | "signInRequired"
    | "appOutdated"
    | "failed";
  schemaCompatible: "migrating" | "appOutdated" | "failed" | "ready";
}

/** One report of one gate. */
export interface GateStatus<Gate extends GateName = GateName> {
  ok: boolean;
  state: GateStates[Gate];
  /** ISO-8601 */
  updatedAt: string;
  /** The device that holds the edit lock; only on `syncLock`. */
  holderDeviceId?: string;
  holderDeviceName?: string;
  /** Nobody holds the edit lock, so it is taken within a minute; only on `syncLock`. */
  isFree?: boolean;
  /** Google couldn't be asked, which is tried again by itself; only on `dataUpToDate`. */
  isUnanswered?: boolean;
  /** How often in a row the newer data broke off on its way here; only on `dataUpToDate`. */
  brokenDownloads?: number;
  /** What stands in the way, in a sentence of its own: Google's, or what is wrong on this disk. */
  refusal?: string;
  /** The device that changed the master password; only on `dataUpToDate`. */
  sourceDeviceName?: string;
  /** The newer data may lack something that was changed here; only on `dataUpToDate`. */
  lacksOwnEdits?: boolean;
}

/** A refusal that lasts until the next start: the files were opened as they were. */
export const FILES_LOCKED =
  "Zelvanti can't change the files in the vault folder. Allow your user to change them, then start Zelvanti again.";

export interface AppModeSnapshot {
  mode: "read_write" | "read_only";
  /** The latest report of each gate; one that never reported is absent. */
  gates: { [Gate in GateName]?: GateStatus<Gate> };
  /** The first gate that isn't open; absent in read-write mode. */
  primaryBlockingGate?: GateName;
}

/** Gates in these states are still at work and expected to open by themselves. */
const TRANSIENT_STATES: { [Gate in GateName]: GateStates[Gate] } = {
  syncLock: "acquiring",
  dataUpToDate: "checking",
  schemaCompatible: "migrating",
};

export function isGateAtWork(snapshot: AppModeSnapshot, gate: GateName): boolean {
  const status: GateStatus | undefined = snapshot.gates[gate];
  return status?.state === TRANSIENT_STATES[gate] || status?.isFree === true;
}

/** Read-only for good, not just while a gate is at work or has yet to report. */
export function isSettledReadOnly(snapshot: AppModeSnapshot): boolean {
  const gate = snapshot.primaryBlockingGate;
  return (
    snapshot.mode === "read_only" &&
    gate !== undefined &&
    snapshot.gates[gate] !== undefined &&
    !isGateAtWork(snapshot, gate)
  );
}

/** Google Drive gave no answer, or none yet. Whoever asks (again) may find the vault open to changes. */
export function isDriveUnanswered(snapshot: AppModeSnapshot): boolean {
  const { syncLock, dataUpToDate } = snapshot.gates;
  if (snapshot.mode === "read_write" || syncLock?.isFree) return false;
  if (!isSettledReadOnly(snapshot)) return true;
  if (syncLock?.state !== "blocked") return dataUpToDate?.isUnanswered === true;
  return !syncLock.holderDeviceId && !isSignInFailure(syncLock.refusal);
}

/** A newer version has changed the vault, and only that can go on with it. */
export function isAppOutdated({ gates }: AppModeSnapshot): boolean {
  return Object.values(gates).some(({ state }) => state === "appOutdated");
}

export function isSyncLockConnecting(snapshot: AppModeSnapshot): boolean {
  return isGateAtWork(snapshot, "syncLock");
}

export function isDataUpToDateChecking(snapshot: AppModeSnapshot): boolean {
  return isAtWorkBehindLock(snapshot, "dataUpToDate");
}

export function isSchemaMigrating(snapshot: AppModeSnapshot): boolean {
  return isAtWorkBehindLock(snapshot, "schemaCompatible");
}

/** A gate whose turn it is counts as at work even before its first report. */
function isAtWorkBehindLock(snapshot: AppModeSnapshot, gate: GateName): boolean {
  if (snapshot.gates.syncLock?.ok !== true) return false;
  const yetToReport = snapshot.primaryBlockingGate === gate && !snapshot.gates[gate];
  return yetToReport || isGateAtWork(snapshot, gate);
}

export interface AppModeRequests {
  getSnapshot(): AppModeSnapshot;
  ensureReady(options?: { resume?: boolean; forceAcquireLock?: boolean }): { canWrite: boolean };
  getDevicesStatus(): DevicesStatus;
  updatePasswordFromCloud(request: {
    password: string;
  }): { ok: true; canWrite: boolean } | { ok: false; reason: string; message: string };
  applyDownloadedCloudData(): { ok: true } | { ok: false; message: string };
}
