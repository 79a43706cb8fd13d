/** Where a backup drive keeps the list of computers and the edit lock. */
import type { Connection } from "../../connection";
import { addColumnIfMissing } from "../columns";

export function addSyncFileIds(db: Connection): void {
  addColumnIfMissing(db, "backup_status", "sync_state_cloud_file_id", "TEXT");
  addColumnIfMissing(db, "backup_status", "sync_lock_cloud_file_id", "TEXT");
}
