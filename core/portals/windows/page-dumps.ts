/**
 * Writes a portal's pages to files, so that a developer can see what has changed there. They show
 * holdings in the clear, so they are written only when a setting asks for them, never by an installed
 * application, and only this user can read them.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { logger } from "../../app/log";
import { type PortalFrame, platform } from "../../platform/platform";
import { setting } from "../../platform/settings";
import type { PortalProviderConfig } from "../providers/provider";
import type { PortalPage } from "./portal-page";

/** Login forms are often drawn by scripts that take their time. */
const SETTLED_MS = 8000;

/** A page as it has loaded; a login page once more when it has settled. */
export function dumpPortalPage(
  page: PortalPage,
  config: PortalProviderConfig,
  address: string,
): void {
  const stage = portalUrlToDumpStage(address);
  void dumpPortalDom(page, config, stage);
  if (config.loginPage.test(address) && areDumpsWanted())
    platform().clock.after(SETTLED_MS, () => void dumpPortalDom(page, config, `${stage}-settled`));
}

export async function dumpPortalDom(
  page: PortalPage,
  config: PortalProviderConfig,
  stage: string,
): Promise<void> {
  if (!areDumpsWanted() || page.isGone) return;
  await dump(`${config.id}-dom-${stage}`, () => page.run(markupOf));
}

export async function dumpFrameDom(
  page: PortalPage,
  config: PortalProviderConfig,
  frame: PortalFrame,
): Promise<void> {
  if (!areDumpsWanted()) return;
  const name = frame.name ? sanitizeDumpToken(frame.name) : "unnamed";
  await dump(`${config.id}-frame-${name}-${portalUrlToDumpStage(frame.url)}`, () =>
    page.runInFrame(frame, markupOf),
  );
}

function areDumpsWanted(): boolean {
  return !platform().application.isPackaged && setting("ZELVANTI_PORTAL_DUMPS") === "1";
}

async function dump(name: string, read: () => Promise<string>): Promise<void> {
  try {
    const { application, clock } = platform();
    const folder = join(application.folders.userData, "portal-dumps");
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const time = new Date(clock.now()).toISOString().replace(/[:.]/g, "-");
    const path = join(folder, `${name}-${time}.html`);
    writeFileSync(path, await read(), { mode: 0o600 });
    logger.info("Portal: DOM dumped", path);
  } catch (error) {
    logger.warn("Portal: DOM dump failed", error);
  }
}

function portalUrlToDumpStage(address: string): string {
  if (!URL.canParse(address)) return "unknown";
  return tokenOf(new URL(address).pathname) || "root";
}

const sanitizeDumpToken = (text: string) => tokenOf(text) || "unknown";

const tokenOf = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");

/** Without what stands in any field: portals copy the login into hidden ones, too. */
function markupOf(): string {
  const copy = document.documentElement.cloneNode(true) as HTMLElement;
  for (const field of copy.querySelectorAll("input")) field.removeAttribute("value");
  return copy.outerHTML;
}
