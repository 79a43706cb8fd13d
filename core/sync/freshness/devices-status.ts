/** What the devices screen shows: the computers that share the vault, and which of them may edit. */
import type { DeviceLock, DevicesStatus, RegisteredDevice } from "../../../common/records/devices";
import { logger } from "../../app/log";
import { primaryAccount } from "../cloud/primary-drive";
import { getSyncDeviceIdentity, type SyncDeviceIdentity } from "../google/device-identity";
import type { SyncLockPeekResult } from "../lock/lock-file";
import { SyncLockService } from "../lock/sync-lock";
import { type DevicesBoard, VaultSyncService } from "./vault-sync";

/** Never rejects. */
export async function readDevicesStatus(): Promise<DevicesStatus> {
  try {
    const identity = getSyncDeviceIdentity();
    if (!identity) {
      return { ok: false, reason: "failed", message: "Couldn't identify this device" };
    }
    const [board, peeked] = await Promise.all([
      VaultSyncService.getInstance().readDevicesBoard(),
      SyncLockService.getInstance().peek(),
    ]);
    return describeDevices(identity, board, peeked);
  } catch (error) {
    logger.error("BackgroundTaskManager: getDevicesStatus failed", error);
    return { ok: false, reason: "failed", message: "Couldn't load devices" };
  }
}

function describeDevices(
  identity: SyncDeviceIdentity,
  board: DevicesBoard,
  peeked: SyncLockPeekResult,
): DevicesStatus {
  const lock = describeLock(identity, peeked);
  // The user takes over on this screen: without a list it must still show who holds the lock.
  const isListNeeded = lock?.state !== "heldByOther";
  const canDoWithoutList = !board.ok && ["absent", "invalid"].includes(board.reason);
  if (!board.ok && (isListNeeded || !canDoWithoutList)) {
    return { ok: false, reason: REASONS[board.reason], message: board.message };
  }
  if (!lock) {
    const { reason, message } = peeked as Extract<SyncLockPeekResult, { ok: false }>;
    return { ok: false, reason: reason === "unavailable" ? "offline" : "failed", message };
  }

  const devices = board.ok ? board.devices : [];
  const holder = devices.find(({ deviceId }) => deviceId === lock.holderDeviceId);
  if (lock.state === "heldByOther" && !lock.holderDeviceName && holder) {
    lock.holderDeviceName = holder.deviceName;
  }
  return {
    ok: true,
    thisDeviceId: identity.deviceId,
    thisDeviceName: identity.deviceName,
    primaryAccount: board.ok ? board.primaryAccount : primaryAccount("VaultSyncService").email,
    devices: sortDevices(identity, devices),
    lock,
  };
}

const REASONS = {
  absent: "absent",
  unavailable: "offline",
  invalid: "failed",
  failed: "failed",
} as const;

/** Null when nothing can be said. A lock that makes no sense belongs to somebody else. */
function describeLock(
  { deviceId }: SyncDeviceIdentity,
  peeked: SyncLockPeekResult,
): DeviceLock | null {
  if (!peeked.ok) return peeked.reason === "unreadable" ? { state: "heldByOther" } : null;
  if (peeked.state === "free") return { state: "free" };
  const { holderDeviceId, holderDeviceName } = peeked;
  const state = holderDeviceId === deviceId ? "heldByThis" : "heldByOther";
  return {
    state,
    ...(holderDeviceId && { holderDeviceId }),
    ...(holderDeviceName && { holderDeviceName }),
  };
}

/** This computer first, also when it has never backed up; then the one that was active last. */
function sortDevices(
  identity: SyncDeviceIdentity,
  devices: RegisteredDevice[],
): RegisteredDevice[] {
  const { deviceId } = identity;
  const own = devices.find((device) => device.deviceId === deviceId) ?? notYetListed(identity);
  const others = devices.filter((device) => device.deviceId !== deviceId);
  const lastSync = ({ lastSyncedAt }: RegisteredDevice) => Date.parse(lastSyncedAt) || 0;
  return [own, ...others.sort((a, b) => lastSync(b) - lastSync(a))];
}

/** The first backup puts a computer on the list; until then nobody knows any times of it. */
function notYetListed({ deviceId, deviceName, platform }: SyncDeviceIdentity): RegisteredDevice {
  return { deviceId, deviceName, platform, registeredAt: "", lastSyncedAt: "" };
}
