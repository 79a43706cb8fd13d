import { spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";
import { readingOf } from "../../../standins/statements/reading-of";
import { longStatement } from "../../../standins/statements/small-statement";
import { buildTestProgram } from "../../store/test-program";
import { openTestVault, type TestVault } from "../../store/test-vault";

/** Each round kills the import at another random moment. Set CRASH_ROUNDS for a longer search. */
const ROUNDS = Number(process.env.CRASH_ROUNDS ?? 8);
const TRANSACTIONS = 3000;
const LONGEST_LIFE_MS = 300;

test("after a kill at any moment the whole statement is there, or nothing of it", async () => {
  const program = await buildTestProgram(
    resolve(import.meta.dirname, "test-killed-import-program.ts"),
  );
  const outcomes = { whole: 0, nothing: 0 };
  for (let round = 0; round < ROUNDS; round++) {
    const vault = await openTestVault();
    const versionBefore = vault.database.getCurrentVersion();
    vault.database.close();
    // Spread out, so that a few rounds meet the beginning, the middle and the end.
    const output = await runAndKill(program, vault, (LONGEST_LIFE_MS * round) / ROUNDS);

    await vault.database.openDatabase(vault.key);
    const db = vault.database.getDatabase();
    const count = (table: string) => db.prepare(`SELECT COUNT(*) FROM ${table}`).pluck().get();
    const isWhole = count("mutual_fund_transactions") === TRANSACTIONS;
    if (output.includes("saved")) expect(isWhole).toBe(true);
    if (!isWhole) expect(vault.database.getCurrentVersion()).toBe(versionBefore);
    for (const table of ["statements", "schemes", "folios", "folio_profiles"])
      expect(count(`mutual_fund_${table}`)).toBe(isWhole ? 1 : 0);
    outcomes[isWhole ? "whole" : "nothing"]++;
  }
  if (process.env.CRASH_ROUNDS) console.log(outcomes);
});

/** Answers how far the program said that it came. */
function runAndKill(program: string, vault: TestVault, lifeMs: number): Promise<string> {
  const folder = vault.platform.application.folders.userData;
  const statement = join(folder, "statement.json");
  writeFileSync(statement, JSON.stringify(readingOf(longStatement(TRANSACTIONS))));
  const args = [program, folder, vault.key.toString("hex"), statement];
  const running = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  let output = "";
  running.stdout.on("data", (text) => {
    if (!output) setTimeout(() => running.kill("SIGKILL"), lifeMs);
    output += text;
  });
  return new Promise((resolve, reject) => {
    running.on("close", (_status, signal) => {
      if (signal === "SIGKILL") resolve(output);
      else reject(new Error("The program ended by itself"));
    });
  });
}
