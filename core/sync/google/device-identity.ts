/**
 * Who this computer is to the others that share the vault: a random id that lasts, in a small file
 * that can be read while the vault is closed.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { UNKNOWN_DEVICE_NAME } from "../../../common/cloud-objects";
import { isNonEmptyString } from "../../../common/text";
import { writeJsonAtomic } from "../../app/atomic-write";
import { logger } from "../../app/log";
import { PathManager } from "../../app/paths";
import { platform } from "../../platform/platform";

export interface SyncDeviceIdentity {
  deviceId: string;
  deviceName: string;
  platform: string;
}

interface IdentityFile {
  deviceId: string;
  hardwareId: string;
}

/** Null when the identity can't be kept: a lock taken under it would be lost with the next start. */
export function getSyncDeviceIdentity(): SyncDeviceIdentity | null {
  try {
    const deviceName = platform().application.computerName().trim();
    if (!deviceName) logger.warn("This computer has no name; the others see a general one");
    return {
      deviceId: lastingId(),
      deviceName: deviceName || UNKNOWN_DEVICE_NAME,
      platform: platform().application.osName,
    };
  } catch (error) {
    logger.error("The identity of this computer can't be kept:", error);
    return null;
  }
}

function lastingId(): string {
  const path = join(PathManager.getInstance().getUserDataPath(), "device.json");
  const hardwareId = platform().application.hardwareId();
  const known = readIdentity(path);
  // A copied installation is another computer; both would believe to hold the one edit lock.
  const isCopy = Boolean(known?.hardwareId && hardwareId && known.hardwareId !== hardwareId);
  const kept = known && !isCopy ? known : null;
  if (kept && (kept.hardwareId || !hardwareId)) return kept.deviceId;
  const deviceId = kept?.deviceId ?? randomUUID();
  writeJsonAtomic(path, { deviceId, hardwareId } satisfies IdentityFile);
  return deviceId;
}

/** A damaged file counts as none; a file that can't be read at all may be whole, and stays. */
function readIdentity(path: string): IdentityFile | null {
  if (!existsSync(path)) return null;
  const text = readFileSync(path, "utf8");
  try {
    const { deviceId, hardwareId } = JSON.parse(text);
    if (isNonEmptyString(deviceId))
      return { deviceId: deviceId.trim(), hardwareId: String(hardwareId ?? "") };
  } catch {}
  logger.warn("The identity file of this computer is damaged; it gets a new identity");
  return null;
}
