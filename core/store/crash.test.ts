import { spawn } from "node:child_process";
import { copyFileSync, readdirSync, statSync } from "node:fs";
import { join, resolve } from "node:path";
import { beforeAll, beforeEach, describe, expect, it } from "vitest";
import { programSchemaVersion } from "./schema/migrations";
import { buildTestProgram } from "./test-program";
import { makeOlder, openTestVault, type TestVault } from "./test-vault";

/** Each round kills the program at another random moment. Set CRASH_ROUNDS for a longer search. */
const ROUNDS = Number(process.env.CRASH_ROUNDS ?? 8);
const LONGEST_LIFE_MS = 250;

let program: string;

let vault: TestVault;
let live: string;

beforeAll(async () => {
  program = await buildTestProgram(resolve(import.meta.dirname, "test-crash-program.ts"));
});

beforeEach(async () => {
  vault = await openTestVault();
  live = vault.database.getDatabasePath();
});

/** Starts the program, kills it some time after its first step, and answers the last one reported. */
function runAndKill(task: string): Promise<number> {
  const folder = vault.platform.application.folders.userData;
  const running = spawn(process.execPath, [program, task, folder, vault.key.toString("hex")], {
    stdio: ["ignore", "pipe", "pipe"],
  });
  let output = "";
  let complaints = "";
  running.stderr.on("data", (text) => {
    complaints += text;
  });
  running.stdout.on("data", (text) => {
    if (!output) setTimeout(() => running.kill("SIGKILL"), Math.random() * LONGEST_LIFE_MS);
    output += text;
  });
  return new Promise((resolve, reject) => {
    running.on("close", (_status, signal) => {
      if (signal !== "SIGKILL") reject(new Error(`The program ended by itself: ${complaints}`));
      resolve(Number(output.split("\n").at(-2)));
    });
  });
}

async function phonesIn(path: string): Promise<string[]> {
  vault.database.close();
  await vault.database.openDatabase(vault.key, path);
  expect(vault.database.getDatabaseStatus().isIntegrityValid).toBe(true);
  const phones = vault.database.getDatabase().prepare("SELECT phone FROM phones ORDER BY id");
  return phones.pluck().all() as string[];
}

describe("after a kill at any moment", () => {
  it("every committed record is there, and no half transaction", async () => {
    for (let round = 0; round < ROUNDS; round++) {
      vault.database.getDatabase().exec("DELETE FROM phones");
      const versionBefore = vault.database.getCurrentVersion();
      vault.database.close();
      const reported = await runAndKill("writes");
      const phones = await phonesIn(live);
      expect(phones.length % 3).toBe(0);
      expect(phones.length / 3).toBeGreaterThanOrEqual(reported);
      expect(phones.slice(0, 4)).toEqual(["1a", "1b", "1c", "2a"].slice(0, phones.length));
      expect(vault.database.getCurrentVersion()).toBe(versionBefore + phones.length);
    }
  });

  it("an old vault keeps its records and gets up to date", async () => {
    const db = vault.database.getDatabase();
    db.exec("INSERT INTO phones (phone) VALUES ('kept')");
    makeOlder(db, 0);
    vault.database.close();
    copyFileSync(live, `${live}.old`);
    for (let round = 0; round < ROUNDS; round++) {
      await runAndKill("migrations");
      await vault.database.openDatabase(vault.key, live, { deferSchema: true });
      expect([0, programSchemaVersion()]).toContain(vault.database.getDbSchemaVersion());
      expect(await phonesIn(live)).toEqual(["kept"]);
      expect(vault.database.getDbSchemaVersion()).toBe(programSchemaVersion());
      vault.database.close();
    }
  });

  it("a swap has happened or not, and no edit is lost", async () => {
    vault.database.close();
    copyFileSync(live, `${live}.cloud`);
    for (let round = 0; round < ROUNDS; round++) {
      const reported = await runAndKill("swaps");
      const found = await phonesIn(live);
      expect(statSync(live).nlink).toBe(1);
      const folder = join(live, "..");
      const asides = readdirSync(folder).filter((name) => name.startsWith("zelvanti.unsent-"));
      for (const name of asides) found.push(...(await phonesIn(join(folder, name))));
      vault.database.deleteDatabase();
      for (let step = 1; step <= reported; step++) expect(found).toContain(`${step}`);
      for (const name of asides) vault.database.deleteDatabaseFilesIfExist(join(folder, name));
      copyFileSync(`${live}.cloud`, live);
    }
  });
});
