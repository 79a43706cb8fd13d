/**
 * Who this computer is to the others that share the vault: a random id that lasts, in a small file
 * that can be read while the vault is closed. It belongs to the data folder where it is: a copy
 * elsewhere is another computer.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync, realpathSync } from "node:fs";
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
  installationId?: string;
}

interface IdentityFile {
  deviceId: string;
  /**
   * Earlier versions didn't note their folder, so copies of it may all go by one device id. This tells
   * them apart; an installation that noted it from the beginning has none.
   */
  installationId?: string;
  hardwareId: string;
  folder: string;
}

/** Null when the identity can't be kept: a lock taken under it would be lost with the next start. */
export function getSyncDeviceIdentity(): SyncDeviceIdentity | null {
  return describe(readOrMakeIdentity);
}

/** For a copy whose device id another one goes by. */
export function takeNewDeviceId(): SyncDeviceIdentity | null {
  logger.warn("A copy of this installation goes by the same id, so this one takes a new id");
  return describe(makeIdentity);
}

function describe(identity: () => IdentityFile): SyncDeviceIdentity | null {
  try {
    const deviceName = platform().application.computerName().trim();
    if (!deviceName) logger.warn("This computer has no name; the others see a general one");
    const { deviceId, installationId } = identity();
    return {
      deviceId,
      deviceName: deviceName || UNKNOWN_DEVICE_NAME,
      platform: platform().application.osName,
      ...(installationId && { installationId }),
    };
  } catch (error) {
    logger.error("The identity of this computer can't be kept:", error);
    return null;
  }
}

function readOrMakeIdentity(): IdentityFile {
  const { hardwareId, folder } = findPlace();
  const known = readIdentity();
  // A copied installation is another computer; both would believe to hold the one edit lock.
  const isCopy =
    (known?.hardwareId && hardwareId && known.hardwareId !== hardwareId) ||
    (known?.folder && known.folder !== folder);
  if (!known || isCopy) return makeIdentity();
  if (known.folder && (known.hardwareId || !hardwareId)) return known;
  return keep({
    ...known,
    ...(!known.folder && { installationId: randomUUID() }),
    hardwareId: hardwareId || known.hardwareId,
    folder,
  });
}

function makeIdentity(): IdentityFile {
  return keep({ deviceId: randomUUID(), ...findPlace() });
}

function findPlace(): Pick<IdentityFile, "hardwareId" | "folder"> {
  const folder = realpathSync(PathManager.getInstance().getUserDataPath());
  return { hardwareId: platform().application.hardwareId(), folder };
}

function keep(identity: IdentityFile): IdentityFile {
  writeJsonAtomic(identityPath(), identity);
  return identity;
}

/** A damaged file counts as none; a file that can't be read at all may be whole, and stays. */
function readIdentity(): IdentityFile | null {
  const path = identityPath();
  if (!existsSync(path)) return null;
  const text = readFileSync(path, "utf8");
  try {
    const { deviceId, hardwareId, folder, installationId } = JSON.parse(text);
    if (isNonEmptyString(deviceId)) {
      return {
        deviceId: deviceId.trim(),
        hardwareId: String(hardwareId ?? ""),
        folder: String(folder ?? ""),
        ...(isNonEmptyString(installationId) && { installationId }),
      };
    }
  } catch {}
  logger.warn("The identity file of this computer is damaged; it gets a new identity");
  return null;
}

function identityPath(): string {
  return join(PathManager.getInstance().getUserDataPath(), "device.json");
}
