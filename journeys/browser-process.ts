/** The browser's own process, which still writes to its folder after its windows and connections have closed. */
import { readlinkSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { AppWindow } from "../core/platform/platform";

/** The browser's own lock names it. On Windows there is none, nor can anybody delete what is in use. */
export function browserProcess(dataFolder: string): number {
  try {
    const lock = readlinkSync(join(dataFolder, "browser", "SingletonLock"));
    return Number(/\d+$/.exec(lock)?.[0]);
  } catch {
    return Number.NaN;
  }
}

export async function processEnded(id: number): Promise<void> {
  while (isRunning(id)) await sleep(25);
}

function isRunning(id: number): boolean {
  try {
    return process.kill(id, 0);
  } catch {
    return false;
  }
}

/** For a test that opens windows in its own process: its folder can be deleted afterwards. */
export async function closeLastWindow(
  window: AppWindow | undefined,
  dataFolder: string,
): Promise<void> {
  const browser = browserProcess(dataFolder);
  await window?.close();
  await processEnded(browser);
}
