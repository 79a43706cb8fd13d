import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));

/** The file in which a build keeps the fingerprint of what it was made from, and the names of its own files. */
const NOTE = "made-from.txt";

/** Where nothing lies that goes into a build. */
const LEFT_OUT = /^(\.git|\.build-.*|dist|docs|node_modules|samples|coverage)$|\.(log|md)$/;

/** Changes with every file and every setting that a build depends on. */
export function fingerprint() {
  const hash = createHash("sha256");
  const settings = Object.entries(process.env).filter(([name]) => /^(VITE_|NODE_ENV$)/.test(name));
  hash.update(JSON.stringify(settings.sort()));
  /** @param {string} folder */
  const add = (folder) => {
    for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
      if (folder === "" && LEFT_OUT.test(entry.name)) continue;
      const path = join(folder, entry.name);
      if (entry.isDirectory()) add(path);
      else if (entry.isFile()) hash.update(`\n${path}\n`).update(readFileSync(join(root, path)));
    }
  };
  add("");
  return hash.digest("hex");
}

/** @param {string} folder @param {string} madeFrom */
export function noteBuild(folder, madeFrom) {
  writeFileSync(join(folder, NOTE), describe(folder, madeFrom));
}

/** Whether a build is whole, and made from the very files and settings of now. @param {string} folder */
export function isCurrent(folder) {
  const note = join(folder, NOTE);
  return existsSync(note) && readFileSync(note, "utf8") === describe(folder, fingerprint());
}

/** @param {string} folder @param {string} madeFrom */
function describe(folder, madeFrom) {
  const names = readdirSync(folder, { recursive: true, encoding: "utf8" });
  return [madeFrom, ...names.filter((name) => name !== NOTE).sort()].join("\n");
}
