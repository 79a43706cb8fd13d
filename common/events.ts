/**
 * The names of the notices that the core sends out while it works. Most go to the window as well;
 * the three "payload ready" ones stay inside the core.
 */
export const BackgroundEvent = {
  NOTIFICATION_ADDED: "notification-added",
  NOTIFICATION_UPDATED: "notification-updated",
  NOTIFICATION_READ: "notification-read",
  NOTIFICATIONS_CLEARED: "notifications-cleared",
  NAV_UPDATE_COMPLETE: "nav-update-complete",
  STOCK_PRICE_UPDATE_COMPLETE: "stock-price-update-complete",
  MUTUAL_FUND_STATEMENT_PROGRESS: "mutual-fund-statement-progress",
  DB_VERSION_CHANGED: "db-version-changed",
  CLOUD_SYNC_START: "cloud-sync-start",
  CLOUD_SYNC_COMPLETE: "cloud-sync-complete",
  EPFO_PAYLOAD_READY: "epfo-payload-ready",
  EPFO_DATA_READY: "epfo-data-ready",
  EPFO_CANCELED: "epfo-canceled",
  CAMS_STATEMENT_SUBMITTED: "cams-statement-submitted",
  CAMS_STATEMENT_CANCELED: "cams-statement-canceled",
  CDSL_PAYLOAD_READY: "cdsl-payload-ready",
  CDSL_DATA_READY: "cdsl-data-ready",
  CDSL_CANCELED: "cdsl-canceled",
  NSDL_PAYLOAD_READY: "nsdl-payload-ready",
  NSDL_DATA_READY: "nsdl-data-ready",
  NSDL_CANCELED: "nsdl-canceled",
  UPDATE_CHECKING: "update-checking",
  UPDATE_AVAILABLE: "update-available",
  UPDATE_NOT_AVAILABLE: "update-not-available",
  UPDATE_DOWNLOADING: "update-downloading",
  UPDATE_PROGRESS: "update-progress",
  UPDATE_DOWNLOADED: "update-downloaded",
  UPDATE_ERROR: "update-error",
} as const;

export type BackgroundEvent = (typeof BackgroundEvent)[keyof typeof BackgroundEvent];
