/**
 * The names of what a backup account's Drive and the local backups folder hold. Every computer of
 * the household looks for the same names.
 */

// In the Drive application data of each backup account.
export const CLOUD_DATABASE_FILENAME = "zelvanti.enc";
export const CLOUD_METADATA_FILENAME = "metadata.json";
export const CLOUD_SYNC_STATE_FILENAME = "sync_state.json";
export const CLOUD_SYNC_LOCK_FILENAME = "sync_lock.json";

// In the local backups folder.
export const LOCAL_BUFFER_FILENAME = "zelvanti.enc";
export const LOCAL_DB_FILENAME = "zelvanti.db";

// In every metadata bundle that is written.
export const METADATA_BUNDLE_VERSION = 2;
export const METADATA_DATABASE_TYPE = "buffer";

// How a computer appears to the others when its system tells neither name nor kind.
export const UNKNOWN_DEVICE_NAME = "Unknown device";
