// Brings a new machine to the point where everything else works: packages and a browser. Uses only
// what Node.js has itself.
import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "../core/platform/browser/find-browser.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));

/** What can't be had ends the process, with the reason. */
export function prepare() {
  try {
    if (!arePackagesCurrent()) installPackages();
    installBrowser();
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    process.exit(1);
  }
}

/** Whether every package of the list is there, in its version, and fits this Node.js. */
function arePackagesCurrent() {
  try {
    const wanted = readPackages(join(root, "package-lock.json"));
    const present = readPackages(join(root, "node_modules", ".package-lock.json"));
    const isThere = ([path, { version, optional }]) =>
      path === "" || optional || present[path]?.version === version;
    if (!Object.entries(wanted).every(isThere)) return false;
    createRequire(import.meta.url)("better-sqlite3-multiple-ciphers")(":memory:").close();
    return true;
  } catch {
    return false;
  }
}

/**
 * @param {string} file
 * @returns {Record<string, { version?: string; optional?: boolean }>}
 */
function readPackages(file) {
  return JSON.parse(readFileSync(file, "utf8")).packages;
}

function installPackages() {
  console.log("Installing packages (this takes a minute or two the first time) …");
  // npm is a script on Windows, which only a shell starts; the words are all our own.
  const npm = spawnSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: root,
    stdio: "inherit",
    shell: process.platform === "win32",
  });
  if (npm.status !== 0) throw new Error("The packages could not be installed; see above.");
}

function installBrowser() {
  if (findBrowser()) return;
  const canInstall = existsSync("/etc/debian_version") && process.getuid?.() === 0;
  if (canInstall) {
    console.log("Installing Chromium, which shows Zelvanti's window …");
    const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    const quiet = /** @type {const} */ ({ env, stdio: ["ignore", "ignore", "inherit"] });
    execFileSync("apt-get", ["update", "-qq"], quiet);
    execFileSync("apt-get", ["install", "-y", "-qq", "chromium"], quiet);
  }
  if (!findBrowser())
    throw new Error(
      "Zelvanti shows its window in an installed browser: please install Chromium, Chrome or Edge.",
    );
}
