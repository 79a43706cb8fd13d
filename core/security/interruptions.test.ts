/*
 * Interrupts a core at its successive disk writes and checks that the vault folder it leaves
 * behind can still be used. A rehearsal run first counts the writes of a list of steps; the steps
 * are then repeated on a fresh folder for each write from the second on, and the core is killed
 * there or, in the second group, also refused that write. A follow-up run on what is left has to
 * give the expected answers, one per step. The tests share one Google double holding a vault under
 * the old password, which must be in place before any of them runs.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import {
  buildDyingCore,
  copyOf,
  newFolder,
  runDyingCore,
} from "../../standins/computer/dying-cores";
import { type GoogleDouble, startGoogleDouble } from "../../standins/google/google-double";
import type { OsName } from "../platform/platform";
import { addNote, placeCloudVault } from "./restore/test-cloud-vault";
import type { DyingCoreTask } from "./test-dying-core";

const OLD = "Correct-Horse-9";
const NEW = "Battery-Staple-7";

const ASHA = "asha@example.com";

let google: GoogleDouble;

beforeAll(async () => {
  await buildDyingCore();
  google = await startGoogleDouble();
  await placeCloudVault(google, ASHA, {
    password: OLD,
    fill: (db) => addNote(db, "grandmother's gold"),
  });
});
afterAll(() => google.close());

const run = (task: DyingCoreTask) => runDyingCore(google, ASHA, task);

const systems: OsName[] = ["darwin", "win32"];

describe.concurrent.each(systems)("a core killed on %s", (osName) => {
  it("while it creates a vault leaves the way free for another one", async () => {
    // The folder starts empty each time, so a kill may leave anything from a few files to an
    // almost finished vault. The follow-up has to end with a vault that opens with the password in
    // each case.
    await killAtEveryWrite(osName, newFolder, [["setUp", OLD]], async (folder) => {
      const { answers } = await run({
        folder,
        osName,
        steps: [["setUpIfAsked", OLD], ["signOut"], ["signIn", OLD]],
      });
      expect(answers).toEqual([true, null, true]);
    });
  });

  it("while it changes the password leaves a vault that opens with the old or the new one", async () => {
    const vault = newFolder();
    await run({ folder: vault, osName, steps: [["setUp", OLD]] });
    const steps: DyingCoreTask["steps"] = [
      ["signIn", OLD],
      ["adoptPassword", NEW],
    ];
    // Each kill gets its own copy, because the steps change the password and the next round needs
    // the vault as it was under the old one.
    const copy = () => copyOf(vault);
    await killAtEveryWrite(osName, copy, steps, async (folder) => {
      // The copy is made before the second run starts, so the two runs can go on side by side
      // without sharing a folder.
      const byDevice = run({
        folder: copyOf(folder),
        osName,
        steps: [["unlock"], ["signOut"], ["unlock"]],
      });
      const byPassword = run({
        folder,
        osName,
        steps: [["signIn", NEW], ["signOut"], ["signIn", OLD], ["signOut"], ["unlock"]],
      });
      expect((await byDevice).answers).toEqual([true, null, true]);
      // Whichever is typed first is the password from then on, for the device too.
      expect((await byPassword).answers).toEqual([true, null, false, null, true]);
    });
  });
});

describe.concurrent("a core that is killed or refused a write", () => {
  /** Whatever went wrong, the next attempt gets there, after a restart or in the same run. */
  const spoilEveryWrite = (
    osName: OsName,
    prepare: () => string,
    steps: DyingCoreTask["steps"],
    attempts: { steps: DyingCoreTask["steps"]; answers: unknown[] }[],
  ) =>
    atEveryWrite(osName, prepare, steps, async (write) => {
      // Each write gets both troubles, and each attempt follows both.
      const attemptAfter = (trouble: number) => attempts[(write + trouble) % attempts.length]!;
      const afterKill = attemptAfter(0);
      const folder = prepare();
      await expect(run({ folder, osName, steps, diesAt: write })).rejects.toThrow("SIGKILL");
      const restarted = await run({ folder, osName, steps: afterKill.steps });
      expect(restarted.answers).toEqual(afterKill.answers);

      const afterRefusal = attemptAfter(1);
      // A refused write doesn't end the core, so the attempt follows in the same run and meets
      // whatever the failed steps left in memory. Their own answers are cut off below unchecked,
      // since they depend on which write was refused.
      const all = [...steps, ...afterRefusal.steps];
      const { answers } = await run({ folder: prepare(), osName, steps: all, refusedAt: write });
      expect(answers.slice(steps.length)).toEqual(afterRefusal.answers);
    });
  const restored: DyingCoreTask["steps"] = [["restore", OLD], ["signIn", OLD], ["notes"]];
  const gold = [true, true, ["grandmother's gold"]];

  it("while it restores a vault leaves the way free for that and for a new one", async () => {
    await spoilEveryWrite(
      "win32",
      newFolder,
      [["restore", OLD]],
      [
        { steps: restored, answers: gold },
        {
          steps: [["setUpIfAsked", OLD], ["signOut"], ["signIn", OLD]],
          answers: [true, null, true],
        },
      ],
    );
  });

  it("while it gives up a new vault does so too", async () => {
    // This vault has the new password while the one in the cloud has the old, so signing in with
    // the old one afterwards shows that the abandoned vault was really replaced.
    const vault = newFolder();
    await run({ folder: vault, osName: "darwin", steps: [["setUp", NEW]] });
    await spoilEveryWrite(
      "darwin",
      () => copyOf(vault),
      [
        ["signIn", NEW],
        ["abandon", ASHA],
      ],
      [
        { steps: [["abandon", ASHA], ...restored], answers: [true, ...gold] },
        {
          steps: [["abandon", ASHA], ["setUp", OLD], ["signOut"], ["signIn", OLD]],
          answers: [true, true, null, true],
        },
      ],
    );
  });

  it("keeps an older copy of the vault that lies there, and its keys", async () => {
    const vault = newFolder();
    const used: DyingCoreTask["steps"] = [
      ["restore", OLD],
      ["signIn", OLD],
      ["type", "unsent"],
    ];
    await run({ folder: vault, osName: "darwin", steps: used });
    // Without its configuration the folder still holds the older database, with a note that the
    // cloud vault lacks. The restored vault must show only the cloud's note, and the one kept
    // aside must still be readable with both.
    rmSync(join(vault, "config.json"));
    await spoilEveryWrite(
      "darwin",
      () => copyOf(vault),
      [["restore", OLD]],
      [
        {
          steps: [...restored, ["notesKeptAside"]],
          answers: [...gold, ["grandmother's gold", "unsent"]],
        },
      ],
    );
  });
});

async function killAtEveryWrite(
  osName: OsName,
  prepare: () => string,
  steps: DyingCoreTask["steps"],
  check: (folder: string) => Promise<void>,
): Promise<void> {
  await atEveryWrite(osName, prepare, steps, async (diesAt) => {
    const folder = prepare();
    await expect(run({ folder, osName, steps, diesAt })).rejects.toThrow("SIGKILL");
    await check(folder);
  });
}

async function atEveryWrite(
  osName: OsName,
  prepare: () => string,
  steps: DyingCoreTask["steps"],
  spoil: (write: number) => Promise<void>,
): Promise<void> {
  const { writes, answers } = await run({ folder: prepare(), osName, steps });
  // The rehearsal has to succeed, or the count would belong to a run that stopped early. The lower
  // bound keeps the test from passing with hardly a write interrupted.
  expect(answers).not.toContain(false);
  expect(writes).toBeGreaterThan(5);
  // Before the first write there is nothing to interrupt.
  const moments = Array.from({ length: writes - 1 }, (_, index) => index + 2);
  const next = async () => {
    // Two workers take from the same list, latest write first: 6 writes give 6, 5, 4, 3, 2. Taking
    // one is synchronous, so no write is handed out twice, and the empty list ends the loop with
    // undefined.
    for (let write = moments.pop(); write; write = moments.pop()) await spoil(write);
  };
  await Promise.all([next(), next()]);
}
