/** The process of a browser that shows windows. It writes to its folder after its connections have closed. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Browser } from "playwright-core";

export async function browserProcess(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  await session.detach();
  return processInfo.find(({ type }) => type === "browser")!.id;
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
