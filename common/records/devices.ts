/** The computers that share one vault, and which of them may change it just now. */

export interface RegisteredDevice {
  deviceId: string;
  deviceName: string;
  platform: string;
  registeredAt: string;
  lastSyncedAt: string;
}

export interface DeviceLock {
  state: "free" | "heldByThis" | "heldByOther";
  holderDeviceId?: string;
  holderDeviceName?: string;
}

export type DevicesStatus =
  | {
      ok: true;
      thisDeviceId: string;
      thisDeviceName: string;
      primaryAccount: string;
      devices: RegisteredDevice[];
      lock: DeviceLock;
    }
  | { ok: false; reason: "absent" | "offline" | "failed"; message: string };
