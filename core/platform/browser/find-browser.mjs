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
    return eachIn(["/Applications", join(process.env.HOME ?? "", "Applications")], programs);
  }
  if (process.platform === "win32") {
    const programs = [
      "Google\\Chrome\\Application\\chrome.exe",
      "Chromium\\Application\\chrome.exe",
      "Microsoft\\Edge\\Application\\msedge.exe",
    ];
    const folders = [
      process.env["PROGRAMFILES"],
      process.env["PROGRAMFILES(X86)"],
      process.env["LOCALAPPDATA"],
    ];
    return eachIn(folders, programs);
  }
  return eachIn((process.env.PATH ?? "").split(delimiter), ON_PATH);
}

/**
 * The first folder goes first, but Edge comes last, wherever it lies: it sends its maker what people type
 * and search for in a page.
 * @param {(string | undefined)[]} folders
 * @param {string[]} programs
 */
function eachIn(folders, programs) {
  const present = folders.filter((folder) => folder !== undefined);
  const places = present.flatMap((folder) => programs.map((program) => join(folder, program)));
  const isEdge = (/** @type {string} */ place) => Number(/edge[^/\\]*$/i.test(place));
  return places.sort((one, other) => isEdge(one) - isEdge(other));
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
