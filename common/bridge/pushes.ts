/**
 * Everything the core tells the window on its own initiative: what each push carries, and under
 * which name a page listens to it.
 */
import type { AppModeSnapshot } from "../records/app-mode";
import type { NotificationRecord } from "../records/notifications";
import type { CamsStatementSubmission, PortalDataReadyOutcome } from "../records/portals";
import type { StatementProgressEvent } from "../records/statements";
import type { EquityPriceUpdateResult } from "../records/stocks";

/** An empty record. */
export type NoData = Record<string, never>;

/**
 * `CloudSyncComplete` repeats these three fields, so a listener can tell from either push alone
 * which `emailId` is meant.
 */
export interface CloudSyncStart {
  timestamp: string;
  emailId: number;
  email: string;
}

export interface CloudSyncComplete extends CloudSyncStart {
  provider: string;
  /**
   * The type doesn't tie `error` or `fileId` to this flag, so neither may be taken as present or
   * absent because of its value.
   */
  success: boolean;
  /**
   * Absent and null are both allowed, as for `fileId`, so a test for just one of them misses the
   * other.
   */
  error?: string | null;
  fileId?: string | null;
}

/** What the broadcaster sends to the window, by event name. */
export interface BroadcastPayloads {
  "notification-added": NotificationRecord;
  "notification-updated": NotificationRecord;
  "notification-read": { id: string };
  "notifications-cleared": NoData;
  "nav-update-complete": { success: boolean };
  "stock-price-update-complete": EquityPriceUpdateResult;
  "mutual-fund-statement-progress": StatementProgressEvent;
  "db-version-changed": { timestamp: string; currentVersion: number };
  "cloud-sync-start": CloudSyncStart;
  "cloud-sync-complete": CloudSyncComplete;
  "epfo-data-ready": PortalDataReadyOutcome;
  "epfo-canceled": NoData;
  "cams-statement-submitted": CamsStatementSubmission;
  "cams-statement-canceled": NoData;
  "cdsl-data-ready": PortalDataReadyOutcome;
  "cdsl-canceled": NoData;
  "nsdl-data-ready": PortalDataReadyOutcome;
  "nsdl-canceled": NoData;
  "update-checking": NoData;
  "update-available": { version: string; releaseDate: string };
  "update-not-available": NoData;
  "update-downloading": NoData;
  "update-progress": { percent: number; transferred: number; total: number };
  "update-downloaded": { version: string; releaseNotes?: string };
  "update-error": { error: string };
}

/** All pushes: the broadcast ones and three that the core sends straight to the window. */
export interface PushPayloads extends BroadcastPayloads {
  "app-mode-changed": AppModeSnapshot;
  "write-blocked": NoData;
  "preparing-to-quit": NoData;
}

/**
 * All event names, the broadcast ones included. A name without a payload above can't be given to
 * `push` or `bare`.
 */
export type PushName = keyof PushPayloads;

/**
 * Holds no payload itself. `Name` and `WithData` stay literal types, from which `Listener` finds
 * the payload and the shape of the callback.
 */
interface Push<Name extends PushName, WithData extends boolean> {
  readonly name: Name;
  /** Whether a listener gets the push's record or is called without a value. */
  readonly withData: WithData;
}

/**
 * The choice between `push` and `bare` is made by hand and not derived from the payload:
 * "update-checking" carries `NoData` and still uses `push`, so its listener gets an empty record,
 * while the one for "epfo-canceled" is called without a value.
 */
const push = <Name extends PushName>(name: Name): Push<Name, true> => ({ name, withData: true });
/**
 * Changing an entry from `push` to `bare` takes the parameter out of its callback's type, so
 * listeners that read it stop compiling.
 */
const bare = <Name extends PushName>(name: Name): Push<Name, false> => ({ name, withData: false });

/** The subscriptions of the bridge, by group. */
export const EVENTS = {
  file: {
    onMutualFundStatementProgress: push("mutual-fund-statement-progress"),
  },
  background: {
    onNotificationAdded: push("notification-added"),
    onNotificationUpdated: push("notification-updated"),
    onNotificationRead: push("notification-read"),
    onNotificationsCleared: bare("notifications-cleared"),
    onCloudSyncStart: push("cloud-sync-start"),
    onCloudSyncComplete: push("cloud-sync-complete"),
    onDbVersionChanged: push("db-version-changed"),
    onNavUpdateComplete: push("nav-update-complete"),
    onStockPriceUpdateComplete: push("stock-price-update-complete"),
    onCdslDataReady: push("cdsl-data-ready"),
    onNsdlDataReady: push("nsdl-data-ready"),
    onCdslCanceled: bare("cdsl-canceled"),
    onNsdlCanceled: bare("nsdl-canceled"),
    onEpfoDataReady: push("epfo-data-ready"),
    onEpfoCanceled: bare("epfo-canceled"),
    onCamsStatementSubmitted: push("cams-statement-submitted"),
  },
  update: {
    onUpdateChecking: push("update-checking"),
    onUpdateAvailable: push("update-available"),
    onUpdateNotAvailable: push("update-not-available"),
    onUpdateDownloading: push("update-downloading"),
    onUpdateProgress: push("update-progress"),
    onUpdateDownloaded: push("update-downloaded"),
    onUpdateError: push("update-error"),
  },
  appMode: {
    onChanged: push("app-mode-changed"),
    onWriteBlocked: bare("write-blocked"),
  },
  app: {
    onPreparingToQuit: bare("preparing-to-quit"),
  },
} as const;

/**
 * Looks the payload up by name: "nav-update-complete" with `true` gives a callback that takes `{
 * success: boolean }`, and "write-blocked" with `false` one that takes nothing. A type that is no
 * `Push` ends in `never`.
 */
type Listener<Event> =
  Event extends Push<infer Name, infer WithData>
    ? WithData extends true
      ? (data: PushPayloads[Name]) => void
      : () => void
    : never;

/** Each subscription answers the function that ends it. */
export type BridgeEvents = {
  /**
   * Follows `EVENTS` key by key, so an entry added there is a subscription here at once, and
   * whatever implements this type must offer it.
   */
  readonly [Group in keyof typeof EVENTS]: {
    readonly [Name in keyof (typeof EVENTS)[Group]]: (
      callback: Listener<(typeof EVENTS)[Group][Name]>,
    ) => () => void;
  };
};
