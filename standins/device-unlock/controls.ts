/** Tells the device-unlock double of one data folder what shall go wrong, until told otherwise. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SidecarRequest } from "../../core/keys/hardware-key-client";

export type DeviceUnlockTrouble =
  | { kind: "dismissed" | "silence" | "exit code 1" | "two answers" }
  /** A prompt that stands until something else is said here, and is then answered rightly. */
  | { kind: "waits" }
  /** A refusal with this error text. */
  | { kind: "error"; text: string }
  /** A success with this result in place of the right one. */
  | { kind: "data"; text: string };

/** Replaces what was said before; an empty record makes everything work again. */
export function troubleDeviceUnlock(
  dataFolder: string,
  troubles: Partial<Record<SidecarRequest["action"], DeviceUnlockTrouble>>,
): void {
  const folder = join(dataFolder, "device-unlock");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "controls.json"), JSON.stringify(troubles));
}
