/**
 * Compares what the records say of a drive with what lies there. Its owner can delete an application's
 * hidden data at Google, and a removal of the drive may have been cut off; what is gone goes up again.
 */
import type { OpenDrive } from "../cloud/cloud-vault";
import { DriveError } from "../google/drive-errors";
import { BackupStatusRepository } from "./backup-status";
import { DocumentSyncRepository } from "./documents/document-sync";

/** Rejects when the drive can't tell; then nothing counts as gone. `isOver` is asked before each record. */
export async function compareWithDrive(
  drive: OpenDrive,
  emailId: number,
  isOver: () => boolean,
): Promise<void> {
  const documents = new DocumentSyncRepository();
  const rows = new BackupStatusRepository();
  const known = documents
    .getSyncRecordsForActiveDocumentsEnriched(emailId)
    .filter((record) => record.cloud_file_id);
  const imageIds = vaultFileIds(rows, emailId);
  const { files } = await drive.storage.getAppDataFolderMetadata(
    drive.clients.driveClient,
    drive.email,
  );
  const listed = new Set(files.filter(({ trashed }) => !trashed).map(({ id }) => id));
  const isGone = async (fileId: string) => {
    if (listed.has(fileId)) return false;
    // The listing can be a few changes old, and lack what was sent seconds ago.
    const found = await drive.storage.getFileInfo(drive.email, fileId, drive.clients);
    if (found.error) throw new DriveError(found.error, found);
    return !found.exists;
  };

  for (const record of known) {
    const isMissing = await isGone(record.cloud_file_id ?? "");
    if (isOver()) return;
    if (isMissing) documents.objectIsGone(record);
    else if (record.sync_status !== "success") documents.objectIsThere(record);
  }
  for (const fileId of imageIds) {
    const isMissing = await isGone(fileId);
    if (isOver()) return;
    // A backup may have replaced it meanwhile.
    if (!isMissing || !vaultFileIds(rows, emailId).includes(fileId)) continue;
    const nothing = { dbCloudFileId: null, metadataCloudFileId: null, metadataSyncStatus: null };
    rows.createOrUpdateStatus(emailId, nothing);
  }
}

function vaultFileIds(rows: BackupStatusRepository, emailId: number): string[] {
  const row = rows.getByEmailId(emailId);
  return [row?.db_cloud_file_id, row?.metadata_cloud_file_id].filter(
    (id) => typeof id === "string",
  );
}
