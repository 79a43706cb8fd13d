/** Two computers share one vault: whatever happens, no edit disappears and nobody stays locked out. */
import { cpSync, renameSync, rmSync } from "node:fs";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { Computer } from "../standins/computer/computer";
import { Household } from "../standins/computer/household";
import { SLOW_LINE } from "../standins/computer/line";

let household: Household;
let a: Computer;
let b: Computer;

beforeAll(async () => {
  household = await Household.setUp();
  ({ a, b } = household);
});

afterAll(() => household?.close());
beforeEach(() => household.startAnew());

it("hands the vault over: the next computer takes over the newer data and can write", async () => {
  await signIn(a);
  expect(await signIn(b)).toMatchObject({ canWrite: false, gates: BLOCKED, holder: "A" });

  await a.do("type", "typed on A");
  await quiet();
  await signOut(a);
  await b.do("tryAgain");
  const staged = await see(b);
  expect(staged.gates).toMatchObject({ syncLock: "held", dataUpToDate: "signInRequired" });
  expect(staged).toMatchObject({ texts: ["first"], saysWhatIsLacking: false });

  await finish(b);
  expect(await signIn(b)).toMatchObject({
    canWrite: true,
    texts: ["first", "typed on A"],
    keptCopies: [],
    backup: "synced",
  });
});

describe("while somebody types, another computer takes over", () => {
  beforeEach(async () => {
    await signIn(a);
    await signIn(b);
    await b.do("takeOver");
  });

  it("and half a minute later nothing more is taken, and the rest is announced as lacking", async () => {
    await b.rest(household.now);
    await b.do("type", "typed on B");
    const typed: string[] = [];
    // Without a pause, so that no backup finds out.
    for (let text = "1"; await a.do("type", text); text = `${typed.length + 1}`) {
      typed.push(text);
      await household.wait(3_000);
    }
    expect(typed.length).toBeLessThanOrEqual(11);
    expect(await see(a)).toMatchObject({ canWrite: false, holder: "B" });

    await signOut(b);
    await a.do("tryAgain");
    expect(await see(a)).toMatchObject({ saysWhatIsLacking: true });
    await finish(a);
    const { texts, keptCopies } = await signIn(a);
    expect(texts).toEqual(["first", "typed on B"]);
    expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", ...typed]]);
  });

  it("and a laptop that slept through it knows as soon as it wakes up", async () => {
    await b.rest(household.now);
    household.now += 300_000;
    await a.rest(household.now);
    expect(await a.do("type", "too late")).toBe(false);
  });
});

it("leaves the lock free for a minute to whoever finishes an update there", async () => {
  await signIn(a);
  await a.do("type", "typed on A");
  await quiet();
  await signIn(b);
  await justAfterLook();
  await b.do("takeOver");
  await household.wait(3_000);
  await b.do("finish");
  for (let second = 0; second < 50; second += 5) await household.wait(5_000);
  expect(await a.do("look")).toMatchObject({ canWrite: false, holder: undefined });
  expect(await signIn(b)).toMatchObject({ canWrite: true, texts: ["first", "typed on A"] });
  expect(await a.do("look")).toMatchObject({ canWrite: false });
});

it("keeps edits aside and names them when another computer went on without them", async () => {
  await signIn(a);
  a.line.isOffline = true;
  await a.do("type", "never sent");
  await a.kill();

  await signIn(b);
  await b.do("takeOver");
  await quiet();
  // The same data version on both, with different edits.
  expect(await b.do("type", "typed on B")).toBe(true);
  await quiet();
  await signOut(b);

  a.line.isOffline = false;
  await signIn(a);
  await finish(a);
  const { texts, keptCopies, notices, canWrite } = await signIn(a);
  expect({ texts, canWrite }).toEqual({ texts: ["first", "typed on B"], canWrite: true });
  expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", "never sent"]]);
  expect(notices).toContain(keptCopies[0]?.name);
});

it("brings everybody's edits back to a computer whose disk was put back to an earlier day", async () => {
  await signIn(a);
  a.line.isOffline = true;
  for (const text of ["one", "two", "three"]) await a.do("type", text);
  await a.kill();
  const { folder } = a.setup;
  const diskImage = `${folder} as it was`;
  cpSync(folder, diskImage, { recursive: true });
  a.line.isOffline = false;

  await signIn(b);
  await b.do("takeOver");
  await quiet();
  await b.do("type", "typed on B");
  await signOut(b);
  await signIn(a);
  await finish(a);
  await signIn(a);
  await a.do("type", "typed on A after B");
  await signOut(a);
  await a.kill();
  rmSync(folder, { recursive: true });
  renameSync(diskImage, folder);

  await signIn(a);
  await finish(a);
  const { texts, keptCopies } = await signIn(a);
  expect(texts).toEqual(["first", "typed on B", "typed on A after B"]);
  expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", "one", "two", "three"]]);
});

it("sends the last edit before a sign-out gives the lock away, or keeps the lock", async () => {
  await signIn(a);
  await a.do("type", "right before the sign-out");
  await signOut(a);
  expect(lock()).toMatchObject({ state: "free" });
  await signIn(b);
  await finish(b);
  expect((await signIn(b)).texts).toContain("right before the sign-out");

  await b.do("type", "typed on a train");
  b.line.isOffline = true;
  await signOut(b);
  b.line.isOffline = false;
  expect(lock()).toMatchObject({ state: "held", deviceName: "B" });
  expect(await signIn(a)).toMatchObject({ canWrite: false, holder: "B" });
  await signIn(b);
  await signOut(b);
  expect(lock()).toMatchObject({ state: "free" });
});

describe("when the line is so slow that the vault is still on its way at the login screen", () => {
  beforeEach(async () => {
    await signIn(a);
    a.line.speed = SLOW_LINE;
    await a.do("type", "typed before leaving");
    await a.do("signOut");
    while ((await a.do("look")).isSigningOut) await household.wait(5_000);
    expect(lock()).toMatchObject({ state: "held", deviceName: "A" });
  });

  const isFree = () => (lock() as { state: string }).state === "free";

  it("gets there by itself, and the other computer can edit", async () => {
    while (!isFree()) await household.wait(5_000);
    await a.kill();
    await signIn(b);
    await finish(b);
    expect(await signIn(b)).toMatchObject({
      canWrite: true,
      texts: ["first", "typed before leaving"],
    });
  });

  it("keeps nobody from signing in and editing meanwhile, and sends that too", async () => {
    await a.do("signIn");
    for (let second = 0; second < 5; second++) await household.wait(1_000);
    expect(await a.do("look")).toMatchObject({ canWrite: true, isBackingUp: true });
    expect(await a.do("type", "back again")).toBe(true);
    while ((await a.do("look")).hasUnsentEdits) await household.wait(5_000);
    await a.do("signOut");
    while (!isFree()) await household.wait(5_000);
    await signIn(b);
    await finish(b);
    expect((await signIn(b)).texts).toEqual(["first", "typed before leaving", "back again"]);
  });

  it("leaves alone whoever takes over meanwhile", async () => {
    await b.switchOn(household.now);
    b.line.isOpen = true;
    for (const press of ["signIn", "takeOver"] as const) {
      await b.do(press);
      await b.rest(household.now);
    }
    expect(await b.do("type", "typed on B")).toBe(true);
    a.line.speed = Number.POSITIVE_INFINITY;
    await signOut(b);
    expect((await signIn(b)).texts).toEqual(["first", "typed on B"]);
    await signOut(b);
    await signIn(a);
    await finish(a);
    const { texts, keptCopies } = await signIn(a);
    expect(texts).toEqual(["first", "typed on B"]);
    expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", "typed before leaving"]]);
  });
});

it.each(["zelvanti.enc", "metadata.json", "sync_state.json"])(
  "lets a late %s change nothing that the new holder of the lock has sent",
  async (name) => {
    await signIn(a);
    const late = await household.holdBack(a, `write ${name}`, () => a.do("type", "on its way"));

    await b.switchOn(household.now);
    for (const press of ["signIn", "takeOver"] as const) {
      await b.do(press);
      await quietFor(b);
    }
    await b.do("type", "typed on B");
    await quietFor(b);
    await a.line.letIn(late);
    a.line.deliver(late);
    await quiet();
    expect(await see(a)).toMatchObject({ canWrite: false, gates: BLOCKED, holder: "B" });
    // The files that were replaced don't fill up the account.
    const files = household.google.files(household.email).map((file) => file.name);
    expect(files.sort()).toEqual(FILES_OF_A_VAULT);

    await signOut(b);
    await a.do("tryAgain");
    await quiet();
    await finish(a);
    const { texts, keptCopies } = await signIn(a);
    expect(texts).toEqual(["first", "typed on B"]);
    expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", "on its way"]]);
  },
);

describe("while a backup's last writes are still allowed, another computer takes over", () => {
  beforeEach(async () => {
    await signIn(a);
    const late = await household.holdBack(a, "write metadata.json", () =>
      a.do("type", "sent too late"),
    );
    await b.switchOn(household.now);
    b.line.isOpen = true;
    for (const press of ["signIn", "takeOver"] as const) {
      await b.do(press);
      await b.rest(household.now);
    }
    expect(await b.do("look")).toMatchObject({ canWrite: true });
    await a.line.letIn(late);
    a.line.deliver(late);
    a.line.isOpen = true;
    await a.rest(household.now);
  });

  it("and the edits that were sent don't count as synced, and are kept aside", async () => {
    expect(await a.do("look")).toMatchObject({ hasUnsentEdits: true, backup: "out_of_sync" });
    for (const text of ["one", "two", "three", "four"]) await b.do("type", text);
    await signOut(b);
    await a.do("tryAgain");
    await finish(a);
    const { texts, keptCopies, notices } = await signIn(a);
    expect(texts).toEqual(["first", "one", "two", "three", "four"]);
    expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", "sent too late"]]);
    expect(notices).toContain(keptCopies[0]?.name);
  });

  it("and is stopped before its board is there", async () => {
    const { version } = await a.do("look");
    while ((await b.do("look")).version < version) await b.do("type", `${household.now++}`);
    await household.holdBack(b, "write sync_state.json", () => {});
    await b.kill();
    await household.holdBack(a, "write zelvanti.enc", () => a.do("takeOver"));
    await a.kill();

    // Nothing but its own image lies there, under A's board: that is no newer data.
    await signIn(b);
    await b.do("takeOver");
    expect(await see(b)).toMatchObject({ canWrite: true, keptCopies: [] });
    await signOut(b);
    await signIn(a);
    await finish(a);
    const { keptCopies } = await signIn(a);
    expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", "sent too late"]]);
  });
});

it("takes a free lock again by itself, but never makes a computer writable on old data", async () => {
  await signIn(a);
  await signIn(b);
  await justAfterLook();
  await b.do("takeOver");
  await household.wait(1_000);
  await b.do("type", "typed on B");
  await household.wait(6_000);
  await b.do("signOut");
  for (const ms of [1_000, 30_000]) await household.wait(ms);
  expect(await a.do("look")).toMatchObject({ canWrite: false, gates: BLOCKED });
  await household.wait(60_000);
  const held = { syncLock: "held", dataUpToDate: "signInRequired" };
  expect(await see(a)).toMatchObject({ canWrite: false, gates: held });
  await a.do("tryAgain");
  expect(await see(a)).toMatchObject({ canWrite: false, gates: held });
});

it.each([
  ["image", "zelvanti.enc"],
  ["bundle", "metadata.json"],
  ["board", "sync_state.json"],
  ["lock", "sync_lock.json"],
])("mends a %s that is gone from Drive with the next edit", async (_what, name) => {
  await signIn(a);
  household.google.remove(household.email, name);
  await a.do("type", "after the loss");
  await quiet();
  if (name === "sync_lock.json") await a.do("tryAgain");
  await quiet();
  await signOut(a);

  await signIn(b);
  await finish(b);
  expect(await signIn(b)).toMatchObject({ canWrite: true, texts: ["first", "after the loss"] });
});

it("lets another computer take over when the one with the lock is lost, or the lock is damaged", async () => {
  await signIn(a);
  await a.kill();
  await signIn(b);
  household.google.remove(household.email, "sync_state.json");
  // The screen on which to take over shows this computer even without a list in the cloud.
  expect(await devices(b)).toMatchObject({
    ok: true,
    devices: [{ deviceName: "B", lastSyncedAt: "" }],
    lock: { state: "heldByOther", holderDeviceName: "A" },
  });
  await b.do("takeOver");
  expect(await see(b)).toMatchObject({ canWrite: true });

  await signOut(b);
  household.google.remove(household.email, "sync_lock.json");
  household.google.place(household.email, { name: "sync_lock.json", text: "{ half a re" });
  expect(await signIn(b)).toMatchObject({ canWrite: false, gates: BLOCKED });
  expect(await devices(b)).toMatchObject({
    ok: true,
    lock: { state: "heldByOther" },
  });
  await b.do("takeOver");
  expect(await see(b)).toMatchObject({ canWrite: true });
});

it("gives back a lock that it gets only after the sign-out", async () => {
  const late = await household.holdBack(a, "write sync_lock.json", () => a.do("signIn"));
  await a.line.letIn(late);
  await a.do("signOut");
  await household.wait(1_000);
  a.line.deliver(late);
  await quiet();
  expect(lock()).toMatchObject({ state: "free", deviceName: "A" });
  expect(await signIn(b)).toMatchObject({ canWrite: true });
});

const BLOCKED = { syncLock: "blocked" };
const FILES_OF_A_VAULT = ["metadata.json", "sync_lock.json", "sync_state.json", "zelvanti.enc"];

const quiet = () => household.quiet();
const see = (computer: Computer) => household.see(computer);
const signIn = (computer: Computer) => household.signIn(computer);
const signOut = (computer: Computer) => household.signOut(computer);
const finish = (computer: Computer) => household.finish(computer);

function devices(computer: Computer) {
  return computer.during(computer.do("devices"), household.now);
}

function lock(): unknown {
  return household.google.readJson(household.email, "sync_lock.json");
}

/** Whoever can write has looked at the lock now, and looks again in half a minute. */
const justAfterLook = () => household.wait(30_000);

/** Time passes for both, but the other computer's requests stay where they are. */
async function quietFor(computer: Computer): Promise<void> {
  computer.line.isOpen = true;
  for (let round = 0; round < 4; round++) await household.wait(6_000);
}
