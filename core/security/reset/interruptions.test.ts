/** A reset that is killed, refused a write or cut off from Google: the family must get into its vault all the same. */
import { beforeAll, expect, it } from "vitest";
import {
  CLOUD_DATABASE_FILENAME,
  CLOUD_METADATA_FILENAME,
  CLOUD_SYNC_LOCK_FILENAME,
  CLOUD_SYNC_STATE_FILENAME,
} from "../../../common/cloud-objects";
import {
  buildDyingCore,
  copyOf,
  newFolder,
  runDyingCore,
} from "../../../standins/computer/dying-cores";
import { type GoogleDouble, startGoogleDouble } from "../../../standins/google/google-double";
import type { OsName } from "../../platform/platform";
import { addNote, placeCloudVault } from "../restore/test-cloud-vault";
import type { DyingCoreTask } from "../test-dying-core";

type Steps = DyingCoreTask["steps"];

const OLD = "Correct-Horse-9";
const NEW = "Battery-Staple-7";
const THIRD = "Horse-Correct-3";
const ASHA = "asha@example.com";

const vaults = {} as Record<OsName, string>;
let drivesAtFirst: Buffer;

beforeAll(async () => {
  await buildDyingCore();
  const google = await startGoogleDouble();
  const fill = (db: Parameters<typeof addNote>[0]) => addNote(db, "grandmother's gold");
  await placeCloudVault(google, ASHA, { password: OLD, fill });
  for (const osName of ["darwin", "win32"] as const) {
    const folder = newFolder();
    await runDyingCore(google, ASHA, { folder, osName, steps: [["restore", OLD]] });
    vaults[osName] = folder;
  }
  drivesAtFirst = google.remember();
  await google.close();
});

/** The new password is asked for where another one was left in the drives. */
const byDevice: Steps = [
  ["unlock"],
  ["getWritable", NEW],
  ["signOut"],
  ["prepareReset", THIRD],
  ["commitReset"],
  ["signIn", THIRD],
  ["getWritable", THIRD],
  ["notes"],
];
const byPassword: Steps = [["signIn", NEW], ["signOut"], ["signIn", OLD], ["signOut"], ...byDevice];

/** A computer with a Google of its own, for as many runs as it takes. */
async function onComputer(
  osName: OsName,
  work: (
    run: (
      steps: Steps,
      trouble?: Partial<DyingCoreTask>,
      signal?: AbortSignal,
    ) => Promise<unknown[]>,
    google: GoogleDouble,
  ) => Promise<void>,
): Promise<number> {
  const google = await startGoogleDouble({ copyOf: drivesAtFirst });
  const folder = copyOf(vaults[osName]);
  let lastWrites = 0;
  try {
    await work(async (steps, trouble, signal) => {
      const task = { folder, osName, steps, ...trouble };
      const { answers, writes } = await runDyingCore(google, ASHA, task, signal);
      lastWrites = writes;
      return answers;
    }, google);
  } finally {
    await google.close();
  }
  return lastWrites;
}

/** The device or one of the passwords opens the vault, it can be changed, and another reset succeeds. */
function expectOpen(answers: unknown[]): void {
  const typed = answers.splice(0, answers.length - byDevice.length);
  if (typed.length > 0) expect(typed).toContain(true);
  expect(answers).toEqual([true, true, null, true, true, true, true, ["grandmother's gold"]]);
}

it.concurrent.each<[string, OsName, Steps]>([
  ["the new keys are sent", "win32", [["prepareReset", NEW]]],
  ["they are put in force", "win32", [["prepareReset", NEW], ["countFromHere"], ["commitReset"]]],
  ["they are put in force", "darwin", [["prepareReset", NEW], ["countFromHere"], ["commitReset"]]],
])("a kill or a refusal at any write while %s on %s", async (_moment, osName, steps) => {
  const writes = await onComputer(osName, async (run) => {
    expect(await run(steps)).not.toContain(false);
  });
  expect(writes).toBeGreaterThan(5);
  const moments = Array.from({ length: writes }, (_, index) => index + 1);
  const next = async () => {
    for (let write = moments.pop(); write; write = moments.pop()) {
      const [afterKill, afterRefusal] = write % 2 ? [byDevice, byPassword] : [byPassword, byDevice];
      await onComputer(osName, async (run) => {
        await expect(run(steps, { diesAt: write })).rejects.toThrow("SIGKILL");
        expectOpen(await run(afterKill));
      });
      await onComputer(osName, async (run) => {
        const goOn: Steps = [["signOut"], ...afterRefusal];
        const answers = await run([...steps, ...goOn], { refusedAt: write });
        expectOpen(answers.slice(steps.length + 1));
      });
    }
  };
  await Promise.all([next(), next()]);
});

it.concurrent.each<[OsName, Steps]>([
  ["darwin", byDevice],
  ["darwin", byPassword],
  ["win32", byDevice],
  ["win32", byPassword],
])("a device that takes the new key too late, on %s", async (osName, after) => {
  await onComputer(osName, async (run) => {
    const steps: Steps = [["prepareReset", NEW], ["countFromHere"], ["commitReset"]];
    const answers = await run(steps, { isDeviceLate: true });
    expect(answers.at(-1)).toBe(false);
    expectOpen(await run(after));
  });
});

it.concurrent.each(
  [
    CLOUD_SYNC_LOCK_FILENAME,
    CLOUD_DATABASE_FILENAME,
    CLOUD_METADATA_FILENAME,
    CLOUD_SYNC_STATE_FILENAME,
  ].flatMap((name) => [["before", name] as const, ["after", name] as const]),
)("a kill right %s %s reaches the primary drive", async (moment, name) => {
  await onComputer("win32", async (run, google) => {
    const hold = google.hold({ operation: "write", name }, moment);
    const kill = new AbortController();
    const killed = run([["prepareReset", NEW]], {}, kill.signal);
    await google.held(hold);
    kill.abort();
    await expect(killed).rejects.toThrow();
    google.letGo(hold);
    expectOpen(await run(byDevice));
  });
});
