/**
 * Writes the device board in the primary account's drive: which data the drive holds now, and which
 * computers share the vault.
 */
import { CLOUD_SYNC_STATE_FILENAME } from "../../../common/cloud-objects";
import { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";
import { CloudKnowledge } from "../cloud/cloud-knowledge";
import { findBoard, type OpenDrive, replaceFile, type SyncStateFile } from "../cloud/cloud-vault";
import { getSyncDeviceIdentity, type SyncDeviceIdentity } from "../google/device-identity";
import type { WriteOptions } from "../google/drive-store";

/** What the board tells of the vault itself. */
export interface BoardContent {
  primaryAccount: string;
  dbSchemaVersion: number;
}

interface BoardOptions {
  writing: WriteOptions;
  /** Asked when the board is made. */
  readContent: () => BoardContent;
  /** The data counts as sent only with this. */
  confirm: () => Promise<void>;
}

/** Needs the vault open. */
export function readBoardContent(): BoardContent {
  const primaryAccount = new EmailRepository().getMasterAccountEmail()?.email.trim();
  if (!primaryAccount) throw new Error("Primary account email unavailable");
  const dbSchemaVersion = DatabaseService.getInstance().getDbSchemaVersion();
  if (dbSchemaVersion === null) throw new Error("Database schema version unavailable");
  return { primaryAccount, dbSchemaVersion };
}

/** Answers the board's file id; every failure is thrown with its sentence. */
export async function uploadSyncStateFile(
  drive: OpenDrive,
  dbVersion: number,
  { writing, readContent, confirm }: BoardOptions,
): Promise<string> {
  const identity = getSyncDeviceIdentity();
  if (!identity) throw new Error("Sync device identity unavailable");

  const knowledge = CloudKnowledge.getInstance();
  const found = await findBoard(drive);
  const onDrive = found?.board ?? null;
  const time = knowledge.timeOfNextBoard(onDrive, identity.deviceId);
  const { primaryAccount, dbSchemaVersion } = readContent();
  const board = buildSyncState(knowledge.boardToContinue(onDrive), identity, time, {
    primaryAccount,
    dbVersion,
    dbSchemaVersion,
  });
  knowledge.boardIsBeingSent(board);
  const content = Buffer.from(JSON.stringify(board, null, 2), "utf8");
  const name = CLOUD_SYNC_STATE_FILENAME;
  const { storage, email, clients } = drive;
  const sent = knowledge.replacesBoard()
    ? await replaceFile(drive, name, content, found?.fileId, writing)
    : await storage.uploadBackup(email, content, found?.fileId, name, clients, writing);
  if (!sent.success) throw new Error(sent.error || "sync_state.json upload failed");
  await confirm();
  knowledge.boardSent(board);
  return sent.fileId;
}

/** This computer's entry is added or renewed; those of the others stay as they are. */
function buildSyncState(
  existing: SyncStateFile | null,
  { deviceId, deviceName, platform: system }: SyncDeviceIdentity,
  time: string,
  content: BoardContent & Pick<SyncStateFile, "dbVersion">,
): SyncStateFile {
  const devices = [...(existing?.devices ?? [])];
  const known = devices.findIndex((device) => device.deviceId === deviceId);
  const entry = {
    deviceId,
    deviceName,
    platform: system,
    registeredAt: devices[known]?.registeredAt ?? time,
    lastSyncedAt: time,
  };
  if (known >= 0) devices[known] = entry;
  else devices.push(entry);
  return {
    syncProtocolVersion: 1,
    ...content,
    lastModifiedByDevice: deviceId,
    lastModifiedAt: time,
    devices,
  };
}
