/** The application's one window, and what brings it back to the front. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { iconServices } from "./app/icon-services";
import { logger } from "./app/log";
import { START_PAGE } from "./app/page-answers";
import { type AppWindow, platform } from "./platform/platform";
import { BackgroundTaskManager } from "./sync/background-task-manager";

let opening: Promise<void> | null = null;

/** Whoever asks while it is opening gets the same one. */
export function createMainWindow(): Promise<void> {
  opening ??= openMainWindow().finally(() => {
    opening = null;
  });
  return opening;
}

async function openMainWindow(): Promise<void> {
  const { application, windows } = platform();
  const window = await windows.open({
    width: 1024,
    height: 720,
    minWidth: 768,
    minHeight: 600,
    maxWidth: 2560,
    maxHeight: 1600,
    icon: findIcon(),
    bridgeScript: join(application.folders.application, "bridge", "bridge.js"),
    startArguments: [
      `--zelvanti-env=${application.isPackaged ? "production" : "development"}`,
      `--zelvanti-icons=${iconServices()}`,
      ...(application.abilities.framelessWindow ? ["--zelvanti-frameless"] : []),
    ],
  });
  BackgroundTaskManager.getInstance().setMainWindow(window);
  window.on("process-gone", (details) => {
    logger.error("Renderer process crashed:", details);
    loadAnew(window);
  });
  window.on("load-failed", (code, description) =>
    logger.error("Failed to load:", code, description),
  );
  window.on("loaded", () => logger.debug("Page finished loading"));
  await window.load(START_PAGE);
  if (!application.isPackaged && application.abilities.developerTools)
    await window.openDeveloperTools();
}

/** Long enough that a page which always crashes doesn't keep the computer busy. */
const BETWEEN_LOADS_MS = 30_000;
let mayLoadAnew = Promise.resolve();

/** A dead page would leave the vault open, and nobody could sign out. */
function loadAnew(window: AppWindow): void {
  const { pageNumber } = window;
  void mayLoadAnew.then(() => {
    // The browser shows a button of its own for that, too.
    if (window.pageNumber === pageNumber) return window.load(START_PAGE);
  });
  mayLoadAnew = mayLoadAnew.then(() => platform().clock.sleep(BETWEEN_LOADS_MS));
}

function findIcon(): string | null {
  const { folders } = platform().application;
  const places = [folders.resources, join(folders.application, "ui")]
    .filter((folder) => folder !== null)
    .map((folder) => join(folder, "logo-icon.svg"));
  const icon = places.find(existsSync) ?? null;
  if (!icon) logger.warn("No icon found, using the default one:", places);
  return icon;
}

/** A link of the application's own scheme, whatever it says, brings the window to the front. */
export function handleProtocolUrl(url: string): void {
  try {
    new URL(url);
  } catch (error) {
    return logger.error("Invalid protocol URL", error);
  }
  void showFirstWindow();
}

export async function showFirstWindow(): Promise<void> {
  try {
    await platform().windows.all()[0]?.show();
  } catch (error) {
    logger.error("Failed to show the window:", error);
  }
}
