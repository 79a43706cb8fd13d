// Finds the browser that shows the windows. Plain JavaScript, because the set-up of a new machine
// asks it before anything is built.
import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const ON_PATH = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
];

/** @returns {string[]} */
function usualPlaces() {
  if (process.platform === "darwin") {
    const programs = [
      "Google Chrome.app/Contents/MacOS/Google Chrome",
      "Chromium.app/Contents/MacOS/Chromium",
      "Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
    ];
    const folders = ["/Applications", join(process.env.HOME ?? "", "Applications")];
    return folders.flatMap((folder) => programs.map((program) => join(folder, program)));
  }
  if (process.platform === "win32") {
    const programs = [
      "Google\\Chrome\\Application\\chrome.exe",
      "Microsoft\\Edge\\Application\\msedge.exe",
      "Chromium\\Application\\chrome.exe",
    ];
    const folders = [
      process.env["PROGRAMFILES"],
      process.env["PROGRAMFILES(X86)"],
      process.env["LOCALAPPDATA"],
    ];
    return folders
      .filter((folder) => folder !== undefined)
      .flatMap((folder) => programs.map((program) => join(folder, program)));
  }
  return (process.env.PATH ?? "")
    .split(delimiter)
    .flatMap((folder) => ON_PATH.map((program) => join(folder, program)));
}

/** @param {string} path */
function canRun(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * The full path of an installed Chromium, Chrome or Edge; null when there is none.
 * @returns {string | null}
 */
export function findBrowser() {
  const chosen = process.env.ZELVANTI_BROWSER;
  if (chosen) return canRun(chosen) ? chosen : null;
  return usualPlaces().find(canRun) ?? null;
}
