/** The browser's own process, which still writes to its folder after its windows and connections have closed. */
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { isRunning, browserProcess as processOf } from "../core/platform/browser/profile-lock";
import type { AppWindow } from "../core/platform/platform";

/** Windows doesn't tell it, nor can anybody delete there what is in use. */
export const browserProcess = (dataFolder: string) => processOf(join(dataFolder, "browser"));

export async function processEnded(id: number): Promise<void> {
  while (isRunning(id)) await sleep(25);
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
