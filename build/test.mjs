// `npm test`: everything that a change has to pass, in the order in which it fails fastest.
import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { installOwnScreen, prepare } from "./prepare.mjs";
import { viteFolder } from "./vite-folder.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
// Everything that tests leave behind lies here, and goes with this process.
const scratch = mkdtempSync(join(tmpdir(), "zelvanti-"));
process.on("exit", () => rmSync(scratch, { recursive: true, force: true, maxRetries: 5 }));
const env = { ...process.env, TMPDIR: scratch, TEMP: scratch, TMP: scratch };
// The tests run where Vite reads them, and Node.js must not look behind that link either.
const project = viteFolder(root);
if (project !== root) env.NODE_OPTIONS = "--preserve-symlinks --preserve-symlinks-main";
const results = join(scratch, "results.json");

const STEPS = [
  ["style", "node_modules/@biomejs/biome/bin/biome", "check", "--error-on-warnings", "."],
  ["types", "node_modules/typescript/bin/tsc", "-p", "."],
  ["layers", "build/layers.mjs"],
  ["build", "build/build.mjs"],
  [
    "tests",
    "node_modules/vitest/vitest.mjs",
    "run",
    `--root=${project}`,
    "--reporter=default",
    "--reporter=json",
    `--outputFile.json=${results}`,
    ...process.argv.slice(2),
  ],
];

prepare();
installOwnScreen();

for (const [name, program, ...args] of STEPS) {
  const begun = Date.now();
  const { status } = spawnSync(process.execPath, [join(project, program), ...args], {
    cwd: root,
    env,
    stdio: "inherit",
  });
  const seconds = ((Date.now() - begun) / 1000).toFixed(1);
  if (name === "tests") sayCounts();
  if (status !== 0) {
    console.error(`\n${name} failed after ${seconds} s`);
    process.exit(status ?? 1);
  }
  console.log(`${name}: fine, ${seconds} s`);
}

/** One plain line for whoever counts. */
function sayCounts() {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(results, "utf8"));
  console.log(`${numPassedTests} passed, ${numFailedTests} failed`);
}
