/**
 * Decides whether this device may change the vault. Other services report how their gate stands;
 * until all three are open, every change is refused.
 */
import {
  APP_MODE_GATE_ORDER,
  type AppModeSnapshot,
  type GateName,
  type GateStatus,
  isSettledReadOnly,
} from "../../common/records/app-mode";
import { AnalyticsService } from "../app/analytics";
import { logger } from "../app/log";
import { pushTo } from "../app/pushes";
import type { AppWindow } from "../platform/platform";
import { EventBroadcaster } from "./event-broadcaster";

type Gates = AppModeSnapshot["gates"];
type Listener = (snapshot: AppModeSnapshot) => void;

export class AppModeService {
  private static instance: AppModeService | null = null;

  private snapshot = buildAppModeSnapshot({});
  private readonly listeners = new Set<Listener>();

  static getInstance(): AppModeService {
    AppModeService.instance ??= new AppModeService();
    return AppModeService.instance;
  }

  constructor() {
    logger.debug("AppModeService: initialized");
  }

  getSnapshot(): AppModeSnapshot {
    return this.snapshot;
  }

  getMode(): AppModeSnapshot["mode"] {
    return this.snapshot.mode;
  }

  canWrite(): boolean {
    return this.snapshot.mode === "read_write";
  }

  reportGateStatus<Gate extends GateName>(gate: Gate, status: GateStatus<Gate>): void {
    const before = this.snapshot;
    const after = buildAppModeSnapshot({ ...before.gates, [gate]: status });
    if (isSameJson(before, after)) return;
    logger.info("AppModeService: mode changed", {
      from: before.mode,
      to: after.mode,
      gate,
      primaryBlockingGate: after.primaryBlockingGate,
    });
    this.snapshot = after;
    if (!isSettledReadOnly(before) && isSettledReadOnly(after)) trackReadOnly(after);
    this.tellListeners();
  }

  /** Forgets every report; nothing may be changed until all gates have reported anew. */
  reset(): void {
    const closed = buildAppModeSnapshot({});
    if (isSameJson(this.snapshot, closed)) return;
    logger.info("AppModeService: reset to default-deny");
    this.snapshot = closed;
    this.tellListeners();
  }

  onModeChanged(listener: Listener): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  /** Does it now or as soon as the vault can be changed, and only once. The answer calls it off. */
  whenWritable(work: () => void): () => void {
    if (this.canWrite()) {
      work();
      return () => {};
    }
    const stop = this.onModeChanged(() => {
      if (!this.canWrite()) return;
      stop();
      work();
    });
    return stop;
  }

  private tellListeners(): void {
    const { snapshot } = this;
    for (const listener of this.listeners) listener(snapshot);
  }
}

export function buildAppModeSnapshot(gates: Gates): AppModeSnapshot {
  const closed = APP_MODE_GATE_ORDER.find((gate) => gates[gate]?.ok !== true);
  return closed
    ? { mode: "read_only", gates, primaryBlockingGate: closed }
    : { mode: "read_write", gates };
}

function isSameJson(one: AppModeSnapshot, other: AppModeSnapshot): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

/** Asked before every change; when the answer is no, the window learns that one was refused. */
export function checkWriteAllowed(from?: AppWindow | null): boolean {
  if (AppModeService.getInstance().canWrite()) return true;
  const isTold = pushTo(from, "write-blocked", {});
  if (!isTold) pushTo(EventBroadcaster.getInstance().getMainWindow(), "write-blocked", {});
  return false;
}

/** Keeps the main window up to date about the mode, from now until the core stops. */
export function pushModeChanges(): void {
  AppModeService.getInstance().onModeChanged((snapshot) => {
    pushTo(EventBroadcaster.getInstance().getMainWindow(), "app-mode-changed", snapshot);
  });
}

function trackReadOnly({ gates, primaryBlockingGate }: AppModeSnapshot): void {
  const { syncLock, dataUpToDate, schemaCompatible } = gates;
  const details = {
    syncLock: {
      sync_lock_state: syncLock?.state,
      has_holder: Boolean(syncLock?.holderDeviceId || syncLock?.holderDeviceName),
    },
    dataUpToDate: { data_up_to_date_state: dataUpToDate?.state },
    schemaCompatible: { schema_gate_state: schemaCompatible?.state },
  };
  AnalyticsService.getInstance().track("app_mode_read_only", {
    primary_blocking_gate: primaryBlockingGate,
    ...(primaryBlockingGate && details[primaryBlockingGate]),
  });
}
