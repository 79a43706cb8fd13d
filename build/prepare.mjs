// Brings a new machine to the point where everything else works: packages and a browser. Uses only
// what Node.js has itself.
import { execFileSync, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "../core/platform/browser/find-browser.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const packages = join(root, "node_modules");
const installedMark = join(packages, ".installed-from");

export function prepare() {
  installPackages();
  installBrowser();
}

/** Installs when there is nothing yet, or when the list of packages has changed since. */
function installPackages() {
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .update(process.version)
    .digest("hex");
  if (existsSync(installedMark) && readFileSync(installedMark, "utf8") === wanted) return;
  console.log("Installing packages (this takes a minute or two the first time) …");
  // npm is a script on Windows, which only a shell starts; the words are all our own.
  const npm = spawnSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: root,
    stdio: "inherit",
    shell: process.platform === "win32",
  });
  if (npm.status !== 0) throw new Error("The packages could not be installed; see above.");
  mkdirSync(packages, { recursive: true });
  writeFileSync(installedMark, wanted);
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
