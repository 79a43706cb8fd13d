import { createHash } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));

/** The name under which a build keeps the fingerprint of what it was made from. */
export const MADE_FROM = "made-from.txt";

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
