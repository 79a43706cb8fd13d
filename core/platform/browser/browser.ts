/**
 * The installed browser that shows the windows. It is started when the first window opens, talks to
 * us over a private pipe, and keeps nothing about the vault on disk: no cache, no typed forms, no
 * passwords.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { BrowserContext } from "playwright-core";
import { PAGES_ORIGIN } from "../../../common/pages";
import { systemClock } from "../clock";
import { testSetting } from "../settings";
import { findBrowser } from "./find-browser.mjs";
import { chromium, errors } from "./playwright";
import { disownProfile, lastVersion, takeProfile } from "./profile-owner";

/** What the browser would otherwise remember of what people type here. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { enabled: false, profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false, has_seen_welcome_page: true },
  search: { suggest_enabled: false },
  history: { saving_disabled: true },
  translate: { enabled: false },
  // A print's preview stays open over the login screen, and the system's own dialog freezes the page behind it.
  printing: { enabled: false },
};

/**
 * Tests are spared these protections by the library that drives the browser. Without the first three one
 * page of a portal can freeze every window, and then nothing ends the browser. The others keep its lists of
 * revoked certificates up to date, and warn whoever is talked into pasting code into the developer tools.
 */
const PROTECTIONS_OFF = [
  "--disable-hang-monitor",
  "--disable-ipc-flooding-protection",
  "--disable-popup-blocking",
  "--disable-component-update",
  "--unsafely-disable-devtools-self-xss-warnings",
];

export function hasDisplay(): boolean {
  if (process.platform === "darwin" || process.platform === "win32") return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** Elsewhere the browser always ends with its last window, so its end says nothing new. */
export function outlivesItsWindows(): boolean {
  return process.platform === "darwin" || !hasDisplay();
}

export async function startBrowser(
  profileFolder: string,
  size: { width: number; height: number },
): Promise<BrowserContext> {
  const executablePath = findBrowser();
  if (!executablePath)
    throw new Error("Zelvanti shows its window in Chromium, Chrome or Edge. Please install one.");
  await takeProfile(profileFolder, executablePath);
  writePreferences(profileFolder);
  keepNoSessions(profileFolder);
  const crashReports = join(profileFolder, "Crash Reports");
  removeFolder(crashReports);
  // The library's own files. Among the system's temporary ones a crash would leave them for good.
  const artifactsDir = join(profileFolder, "..", "browser-files");
  removeFolder(artifactsDir);
  const port = testSetting("ZELVANTI_BROWSER_PORT");
  const options: LaunchOptions = {
    executablePath,
    headless: !hasDisplay(),
    env: { ...process.env, BREAKPAD_DUMP_LOCATION: crashReports },
    viewport: null,
    artifactsDir,
    // Only in the main window: each portal has a context of its own, where people may download.
    acceptDownloads: false,
    // The core's own shutdown answers signals.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    // A browser won't start as root with its protection on.
    chromiumSandbox: process.getuid?.() !== 0,
    ignoreDefaultArgs: ["--enable-automation", ...PROTECTIONS_OFF],
    args: [
      "--app=data:text/html,<title>Zelvanti</title>",
      `--window-size=${size.width},${size.height}`,
      // The desktop would group it with the windows of the ordinary browser.
      "--class=Zelvanti",
      // The pages come from the core, but the browser would ask the local network for their address.
      `--host-resolver-rules=MAP ${new URL(PAGES_ORIGIN).hostname} ~NOTFOUND`,
      "--disk-cache-size=1",
      "--disable-quic",
      "--disable-save-password-bubble",
      "--no-service-autorun",
      "--test-type",
      ...(port === null ? [] : [`--remote-debugging-port=${port}`]),
    ],
  };
  // The library ends a browser that hangs by a program's bare name. This keeps Windows from looking for
  // that in the current folder.
  process.env.NoDefaultCurrentDirectoryInExePath = "1";
  const earlier = lastVersion(profileFolder);
  const context = await launchPatiently(profileFolder, options);
  context.on("close", () => removeFolder(crashReports));
  // On some systems a browser has to be started to tell its version.
  if (Number.parseInt(context.browser()?.version() ?? "", 10) < earlier) {
    await context.close();
    disownProfile(profileFolder);
    return startBrowser(profileFolder, size);
  }
  return context;
}

/** The report of a crashed page holds pieces of its memory, so none outlasts the browser. */
function removeFolder(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true });
  } catch {} // Still in use; the next start tries again.
}

type LaunchOptions = Parameters<typeof chromium.launchPersistentContext>[1];

/** A slow computer needs a few seconds, and nobody watches an empty screen for longer than this. */
const FIRST_START_LIMIT_MS = 60_000;
const LAST_START_LIMIT_MS = 180_000;

/**
 * After a crash of the application its browser may take a moment to let go of its folder. And once in
 * thousands of starts it never tells of its first page; started anew it does.
 */
async function launchPatiently(
  profileFolder: string,
  options: LaunchOptions,
): Promise<BrowserContext> {
  let timeout = FIRST_START_LIMIT_MS;
  for (let attempt = 1; ; attempt++) {
    try {
      return await chromium.launchPersistentContext(profileFolder, { ...options, timeout });
    } catch (error) {
      const { message } = error as Error;
      const [reason = ""] = message.split("\n");
      // One that hands over to the earlier one ends well, and says so in the language of its user. On
      // Windows, while that one is closing, it ends with 21.
      const isHeld = /profile/i.test(reason) || /exitCode=(0|21),/.test(message);
      const mayTryAgain = error instanceof errors.TimeoutError && timeout === FIRST_START_LIMIT_MS;
      if (mayTryAgain) timeout = LAST_START_LIMIT_MS;
      else if (!isHeld || attempt === 10) throw new Error(`The browser did not start: ${reason}`);
      await systemClock.sleep(500);
    }
  }
}

/**
 * A browser writes down what stands in the fields of open pages, so that it could restore them after a
 * crash. A file in the place of each folder it would use for that leaves it nowhere to write.
 */
function keepNoSessions(profileFolder: string): void {
  for (const name of ["Sessions", "Sessions_Encrypted"]) {
    const path = join(profileFolder, "Default", name);
    rmSync(path, { recursive: true, force: true });
    writeFileSync(path, "");
  }
}

function writePreferences(profileFolder: string): void {
  const folder = join(profileFolder, "Default");
  const file = join(folder, "Preferences");
  let present: Record<string, unknown> = {};
  try {
    present = { ...JSON.parse(readFileSync(file, "utf8")) };
  } catch {
    // Not there yet, or damaged beyond reading.
    rmSync(file, { recursive: true, force: true });
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }
  const merged: Record<string, unknown> = { ...present };
  for (const [group, values] of Object.entries(PREFERENCES))
    merged[group] =
      typeof values === "object" ? { ...(present[group] as object), ...values } : values;
  writeFileSync(file, JSON.stringify(merged));
}
