// Checks who may use what, so that nobody has to remember it: layers only look downwards, and each
// kind of access to the machine has its one place.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, sep } from "node:path";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));

/** Each may use the ones before it. */
const LAYERS = [
  "common",
  "core/platform",
  "core/app",
  "core/store",
  "core/notices",
  "core/data-service",
  "core/keys",
  "core/sync/google",
  "core/sync/cloud",
  "core/sync/lock",
  "core/sync/freshness",
  "core/sync/backup",
  "core/sync",
  "core/security",
];

/** What domains use of them: they know no drive, and nobody who begins and ends a session. */
const BELOW_DOMAINS = [...LAYERS.slice(0, LAYERS.indexOf("core/keys") + 1), "core/sync/backup"];

/** What each folder may import from, besides itself and packages. The longest matching name counts. */
const MAY_USE = {
  ui: ["common", "ui"],
  "ui/shell": ["common"],
  ...Object.fromEntries(LAYERS.map((name, at) => [name, LAYERS.slice(0, at)])),
  "core/funds": "domain",
  "core/portals": "domain",
  "core/records": "domain",
  "core/net-worth": "domain",
  core: ["common", "core"],
  standins: ["common", "core", "ui"],
  journeys: ["common", "core", "ui", "standins"],
  bench: ["common", "core", "ui", "standins", "journeys"],
};
// Every other folder of the window is a section: it stands on the shell and knows no other section.
for (const folder of readdirSync(join(root, "ui"), { withFileTypes: true }))
  if (folder.isDirectory()) MAY_USE[`ui/${folder.name}`] ??= ["common", "ui/shell"];

/** What only some files may use: packages by their names, and words. */
const ONE_PLACE = [
  {
    packages: ["better-sqlite3-multiple-ciphers", "node:sqlite"],
    only: ["core/store/", "core/platform/folder-lock.ts", "standins/", "journeys/", "bench/"],
    why: "only core/store opens a database",
  },
  {
    packages: ["child_process", "node:child_process", "playwright-core", "@napi-rs/keyring"],
    words:
      /\bprocess\s*(\.|\?\.|\[["'])\s*(platform|env)\b|\}\s*=\s*process\b|["'](node:)?process["']/,
    only: ["core/platform/", "standins/", "journeys/", "bench/"],
    why: "only core/platform asks the machine for anything",
  },
];

/** Every way to name another file or package, with what is taken from it where that is said. */
const IMPORTS =
  /(?:\b(?:import|export)\s+(?:type\s+)?([\w\s{},*$]*?)\s*from|\bfrom|\bimport(?:\.meta\.glob[^"']*)?|\brequire)\s*\(?\s*["']([^"'\n]+)["']/g;

const faults = [];
/** Which domains each domain uses, and one file that does. @type {Map<string, Map<string, string>>} */
const uses = new Map();

for (const file of sourceFiles(root)) {
  const text = readFileSync(join(root, file), "utf8");
  const isTest = /\.test\.tsx?$/.test(file);
  const imports = [...text.matchAll(IMPORTS)].map(([, names = "", from = ""]) => ({ names, from }));

  for (const { packages, words, only, why } of ONE_PLACE) {
    const isUsed = words?.test(text) || imports.some(({ from }) => packages.includes(from));
    if (isUsed && !isTest && !only.some((place) => file.startsWith(place)))
      faults.push(`${file}: ${why}`);
  }
  for (const { names, from } of imports) {
    if (!from.startsWith(".")) continue;
    const target = relative(root, join(root, dirname(file), from))
      .split(sep)
      .join("/");
    const fault = checkImport(file, target, names, isTest);
    if (fault) faults.push(`${file} uses ${target}: ${fault}`);
  }
}

for (const [domain, others] of uses)
  for (const [other, file] of others)
    if (leadsTo(other, domain))
      faults.push(`${file}: ${domain} uses ${other}, which already uses ${domain}`);

if (faults.length > 0) {
  console.error(faults.sort().join("\n"));
  process.exit(1);
}

/** @param {string} file @param {string} target @param {string} names @param {boolean} isTest */
function checkImport(file, target, names, isTest) {
  const from = layerOf(file);
  const to = layerOf(target);
  if (!from || !to) return null;
  const allowed = MAY_USE[from];
  if (from === to) return null;
  // A test may bring in the outside world and whatever its subject runs with.
  if (isTest && file.startsWith("core/") && !to.startsWith("ui")) return null;
  const isForeign = to !== "core/store" && subjectOf(from) !== subjectOf(to);
  if (from.startsWith("core/") && isForeign && /Repository\b/.test(names))
    return "a domain uses another's services, never its repositories";
  if (allowed === "domain") {
    if (BELOW_DOMAINS.includes(to)) return null;
    if (LAYERS.includes(to))
      return "a domain uses only sync/backup, and registers for a session's moments (core/notices)";
    if (MAY_USE[to] !== "domain") return "a domain uses only what lies below it and other domains";
    if (to === "core/net-worth") return "net worth asks every other domain, and none asks it";
    uses.set(from, (uses.get(from) ?? new Map()).set(to, file));
    return null;
  }
  if (allowed.includes(to) || allowed.includes(to.split("/")[0])) return null;
  return `${from} may use only ${allowed.join(", ") || "packages"}`;
}

/** @param {string} from @param {string} to @returns {boolean} */
function leadsTo(from, to, seen = new Set()) {
  if (from === to) return true;
  if (seen.has(from)) return false;
  seen.add(from);
  return [...(uses.get(from)?.keys() ?? [])].some((next) => leadsTo(next, to, seen));
}

/** Folders of one subject lie side by side: `core/sync/google` and `core/sync/backup`. @param {string} path */
function subjectOf(path) {
  return path.split("/").slice(0, 2).join("/");
}

/** @param {string} path */
function layerOf(path) {
  const names = Object.keys(MAY_USE).filter((name) => path === name || path.startsWith(`${name}/`));
  return names.sort((a, b) => b.length - a.length)[0];
}

/** @param {string} folder @returns {string[]} */
function sourceFiles(folder) {
  return Object.keys(MAY_USE)
    .filter((name) => !name.includes("/"))
    .flatMap((top) =>
      readdirSync(join(folder, top), { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile() && /\.m?[jt]sx?$/.test(entry.name))
        .map((entry) => relative(folder, join(entry.parentPath, entry.name)).split(sep).join("/")),
    );
}
