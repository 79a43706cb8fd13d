/*
 * Runs the update service with a real `UpdateClient` against a feed that is started once for all
 * tests, while the clock, the installer and the quit request are replaced. A test offers releases,
 * starts an application, moves the clock to the first check and then compares what the window was
 * told, the status, the packages on disk and the requests that reached the feed. The feed and the
 * cleanup spy are shared, so they are reset before each test, and each service must come to rest
 * after it. Application time moves only by hand, but downloads take real time, so results are
 * waited for by polling.
 */
import { generateKeyPairSync } from "node:crypto";
import fs, { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { startUpdateFeed, type UpdateFeed } from "../../standins/updates/update-feed";
import { ConfigService } from "../app/config";
import { takingIn } from "../keys/stay-signed-in";
import { EventBroadcaster } from "../notices/event-broadcaster";
import { ManualClock } from "../platform/clock";
import type { OsName } from "../platform/platform";
import { freshFolder, useTestPlatform } from "../platform/test-platform";
import { UpdateClient } from "../platform/updates/update-client";
import { SecurityService } from "../security/security-service";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import { AutoUpdateService } from "./auto-update-service";

let feed: UpdateFeed;
/**
 * Placed on the prototype, so it covers whichever instance the service asks for; it resolves at
 * once and closes nothing.
 */
const cleanUp = vi.spyOn(SecurityService.prototype, "performCleanup").mockResolvedValue();

beforeAll(async () => {
  feed = await startUpdateFeed();
});
afterAll(() => feed.close());
// The arrays are emptied in place, since the feed holds on to them. `mockClear` forgets the calls
// but leaves the resolved answer in force.
beforeEach(() => {
  feed.releases.length = 0;
  feed.asked.length = 0;
  feed.onSend = (part) => part;
  cleanUp.mockClear();
});

/** All of them tell the same window, so none may still be at work in the next test. */
const services: AutoUpdateService[] = [];
// `splice(0)` hands over the services and empties the list in one step, so the next test begins
// with none.
afterEach(() => Promise.all(services.splice(0).map(settled)));

/**
 * At rest means no check is running and a version that was found is either downloaded or has
 * failed. Available without a download or an error is a download under way, so the wait goes on. A
 * service that hasn't checked yet passes too, so a check has to begin before this tells anything.
 */
const settled = (service: AutoUpdateService) =>
  eventually(() => {
    const { checking, available, downloaded, error } = service.getUpdateStatus();
    expect(!checking && (!available || downloaded || error !== undefined)).toBe(true);
  });

interface Computer {
  folder?: string;
  version?: string;
  osName?: OsName;
  makersKey?: string | null;
  isPackaged?: boolean;
}

/** A start of the application, up to the moment before its first check. */
function start(computer: Computer = {}) {
  const { folder = freshFolder(), version = "1.5.0" } = computer;
  const clock = new ManualClock();
  const installer = vi.fn(async (_package: string, _options: object) => {});
  const requestQuit = vi.fn();
  // An absent key means the feed's own, while null must get through as a build without a key. That
  // is why the value is compared with undefined; `??` would replace null as well.
  const client = new UpdateClient({
    version,
    folder: join(folder, "updates"),
    feed: `${feed.url}/releases.json`,
    makersKey: computer.makersKey === undefined ? feed.makersKey : computer.makersKey,
    startInstaller: installer,
    requestQuit,
  });
  const { osName, isPackaged = true } = computer;
  const options = { folder, version, clock, osName, isPackaged, updates: client };
  const { pushes, window } = useTestPlatform(options);
  EventBroadcaster.getInstance().setMainWindow(window);
  // Must come after `useTestPlatform`, because the fields read the platform while the service is
  // constructed. It is made with `new`, so each start has a status and timers of its own, even two
  // starts in one test.
  const service = new AutoUpdateService();
  service.initialize();
  services.push(service);
  return {
    ...{ folder, clock, client, service, installer, requestQuit },
    packages: () =>
      existsSync(join(folder, "updates")) ? readdirSync(join(folder, "updates")) : [],
    /** What the window was told, without the steps of a download. */
    told: () => pushes.map(({ channel }) => channel).filter((name) => name !== "update-progress"),
    // The 5000 ms equal the service's delay before its first check. A test that has already moved
    // the clock passes the rest, such as 1 after 4999.
    async firstCheck(afterMs = 5000) {
      await clock.advance(afterMs);
      await settled(service);
    },
  };
}

/**
 * Repeats the look until it no longer throws, for at most two minutes of real time.
 */
const eventually = (look: () => void) => vi.waitFor(look, 120_000);

const fetched = () => feed.asked.filter((path) => path !== "/releases.json");
/**
 * The messages for a version that has to be downloaded. `THERE` is the same without
 * "update-downloading", which the service leaves out when the package is already on disk.
 */
const WHOLE = ["update-checking", "update-available", "update-downloading", "update-downloaded"];
const THERE = ["update-checking", "update-available", "update-downloaded"];

test("a newer version is fetched once, whatever checks follow", async () => {
  feed.offer("1.5.1");
  // The empty record at the end of the notes becomes an empty line, hence the line break that
  // closes the expected "Faster\nCalmer\n".
  feed.offer("1.6.0", { date: "2026-01-15", notes: ["Faster", { note: "Calmer" }, {}] });
  const app = start();
  await app.clock.advance(4999);
  expect(feed.asked).toEqual([]);
  await app.firstCheck(1);
  expect(app.told()).toEqual(WHOLE);
  const status = {
    ...{ checking: false, available: true, downloaded: true },
    ...{ version: "1.6.0", releaseDate: "2026-01-15", releaseNotes: "Faster\nCalmer\n" },
  };
  expect(app.service.getUpdateStatus()).toEqual(status);

  // The hour counts from `initialize`, not from the first check. 5000 ms have passed, so this step
  // ends at 3,599,999 and the next millisecond brings the hourly check.
  await app.clock.advance(3_600_000 - 5001);
  expect(app.told()).toEqual(WHOLE);
  await app.clock.advance(1);
  await eventually(() => expect(app.told()).toEqual([...WHOLE, ...THERE]));
  expect(app.service.getUpdateStatus()).toEqual(status);

  // A second start on the same folder finds the package there; the feed is asked for the list
  // again but not for the package.
  const next = start({ folder: app.folder });
  await next.firstCheck();
  expect(next.told()).toEqual(THERE);
  expect(next.service.getUpdateStatus()).toEqual(status);
  expect(fetched()).toEqual(["/1.6.0"]);

  // Once the running version is 1.6.0 its package is of no more use, and the check clears it away.
  const updated = start({ folder: app.folder, version: "1.6.0" });
  await updated.firstCheck();
  expect(updated.told()).toEqual(["update-checking", "update-not-available"]);
  expect(updated.packages()).toEqual([]);
});

const stranger = generateKeyPairSync("ed25519").privateKey;
/**
 * Changes only the part at place 1 and works on a copy, so the buffer that was handed in stays as
 * it was.
 */
const changeByte = (part: Buffer, place: number) => {
  if (place !== 1) return part;
  const changed = Buffer.from(part);
  changed[1000] = 0;
  return changed;
};

// A row without a pattern must end quietly with "update-not-available"; a row with one must end in
// "update-error" with a matching text. The rows that use `Object.assign` alter a release after it
// was offered, so a 1.4.9 that is renamed 1.6.0 keeps the signature made for 1.4.9.
test.each<[name: string, prepare: () => unknown, error?: RegExp]>([
  ["an older version", () => feed.offer("1.4.9")],
  ["a pre-release", () => feed.offer("1.6.0-beta.1")],
  [
    "a package with one changed byte",
    () => {
      feed.offer("1.6.0");
      feed.onSend = changeByte;
    },
    /damaged/,
  ],
  ["another signer", () => feed.offer("1.6.0", { signer: stranger }), /isn't signed/],
  [
    "an older package that is passed off as new",
    () => Object.assign(feed.offer("1.4.9"), { version: "1.6.0" }),
    /isn't signed/,
  ],
  [
    "a package over plain http",
    () => Object.assign(feed.offer("1.6.0"), { url: "http://updates.example/1.6.0" }),
    /https addresses only/,
  ],
  [
    "a package that has moved to plain http",
    () => {
      // Encoded so that the whole address fits into one step of the feed's path. The first address
      // is the feed's own; only the one it leads to is plain http.
      const moved = encodeURIComponent("http://updates.example/1.6.0");
      Object.assign(feed.offer("1.6.0"), { url: `${feed.url}/moved-to/${moved}` });
    },
    /https addresses only/,
  ],
  ["a list that is none", () => Object.assign(feed.releases, { toJSON: () => "closed" }), /list/],
])("%s is never ready", async (_name, prepare, error) => {
  await prepare();
  const app = start();
  await app.firstCheck();
  expect(app.told().at(-1)).toBe(error ? "update-error" : "update-not-available");
  expect(app.service.getUpdateStatus()).toMatchObject({ checking: false, downloaded: false });
  // A missing error counts as an empty text and must match `/^$/`, so an unexpected error fails
  // the quiet rows too.
  expect(app.service.getUpdateStatus().error ?? "").toMatch(error ?? /^$/);
  await expect(app.service.installUpdate()).rejects.toThrow("No update downloaded");
  // Three things must be empty at once: no cleanup ran, no installer started, and nothing was left
  // on disk, not even a partial download.
  expect([cleanUp.mock.calls, app.installer.mock.calls, app.packages()]).toEqual([[], [], []]);
  // Emptying the array before the next test wouldn't remove this property, and later lists would
  // still be sent as "closed".
  Reflect.deleteProperty(feed.releases, "toJSON");
});

test("a new version never takes the last of the disk, which the vault needs", async () => {
  feed.offer("1.6.0", { size: 3 });
  // Free space is blocks times block size: 5 << 20 blocks of one byte are 5,242,880 bytes.
  const bytes = { bavail: 5 << 20, bsize: 1 } as fs.StatsFs;
  const disk = vi.spyOn(fs, "statfsSync").mockReturnValue(bytes);
  // Modules that import `statfsSync` by name keep the old function until the exports are
  // synchronised. The same call is needed after the restore, or they would keep the replaced one.
  syncBuiltinESMExports();
  const app = start();
  await app.firstCheck();
  disk.mockRestore();
  syncBuiltinESMExports();
  expect(app.service.getUpdateStatus().error).toMatch(/disk is full/);
  expect(app.told()).toContain("update-downloading");
  expect(app.packages()).toEqual([]);
});

test("a damaged package is told of also while a virus scanner keeps it from being deleted", async () => {
  feed.offer("1.6.0");
  feed.onSend = changeByte;
  // Taken before the spy is in place; calling `fs.rmSync` from within the replacement would call
  // the replacement again.
  const { rmSync: remove } = fs;
  const removal = vi.spyOn(fs, "rmSync").mockImplementation((path, options) => {
    // Only the partial download resists deletion; other removals work as usual.
    if (String(path).endsWith(".part")) throw Object.assign(new Error("EPERM"), { code: "EPERM" });
    remove(path, options);
  });
  syncBuiltinESMExports();
  const app = start();
  await app.firstCheck();
  removal.mockRestore();
  syncBuiltinESMExports();
  // The reason for the failure must survive the failed deletion: the user is told of the damage,
  // not of EPERM.
  expect(app.service.getUpdateStatus().error).toMatch(/damaged/);
  feed.onSend = (part) => part;
  // With the file free again, the next hourly check replaces the leftover part by a whole package.
  await app.clock.advance(3_600_000);
  await eventually(() => expect(app.packages()).toEqual(["1.6.0.package"]));
});

test("a build without its maker's key offers nothing, and a development start never asks", async () => {
  feed.offer("1.6.0");
  const keyless = start({ makersKey: null });
  await keyless.firstCheck();
  const development = start({ isPackaged: false });
  // Two hours would take in the first check and two hourly ones, had a development start set any
  // timer.
  await development.clock.advance(7_200_000);
  await development.service.checkForUpdates();
  development.service.setBetaChannel(true);
  expect(development.told()).toEqual([]);
  expect(feed.asked).toEqual([]);
});

test("the vault closes only for a package that is still whole, and two presses install once", async () => {
  feed.offer("1.6.0");
  const app = start();
  await app.firstCheck();
  const path = join(app.folder, "updates", "1.6.0.package");
  // The package is once deleted and once overwritten. Each time the refused installation starts a
  // check by itself, and the status falls back to not downloaded, so the wait below really waits
  // for the new package.
  for (const spoil of [() => rmSync(path), () => writeFileSync(path, "something else")]) {
    spoil();
    await expect(app.service.installUpdate()).rejects.toThrow("No update downloaded");
    // A new one comes by itself.
    await eventually(() => expect(app.service.getUpdateStatus().downloaded).toBe(true));
  }
  expect(cleanUp).not.toHaveBeenCalled();

  // Both calls get the same promise, so a single cleanup, installer and quit request are expected.
  const presses = Promise.all([app.service.installUpdate(), app.service.installUpdate()]);
  await eventually(() => expect(cleanUp).toHaveBeenCalled());
  // The service waits 500 ms after the cleanup: nothing may start at 499, and the installer starts
  // with the next one.
  await app.clock.advance(499);
  expect(app.installer).not.toHaveBeenCalled();
  await app.clock.advance(1);
  await presses;
  expect(cleanUp.mock.calls).toEqual([[{ releaseLock: false }]]);
  expect(app.installer.mock.calls).toEqual([[path, { startAgain: true }]]);
  expect(app.requestQuit).toHaveBeenCalledOnce();
  // The end of the application would install a waiting package too, but not one whose installer
  // has already been started.
  await app.client.applicationEnds();
  expect(app.installer).toHaveBeenCalledOnce();
});

test("a document on its way into the vault gets there before an update closes it", async () => {
  feed.offer("1.6.0");
  const app = start();
  await app.firstCheck();
  // Only watched, not replaced. The service asks this directly before it waits for documents, so
  // once it was called, a missing cleanup shows that the wait holds.
  const lastLook = vi.spyOn(BackgroundTaskManager.prototype, "isSyncInProgress");
  let arrive = () => {};
  // The taking in stays open until `arrive` is called.
  void takingIn(() => new Promise<void>((resolve) => (arrive = resolve)));
  const installed = app.service.installUpdate();
  await eventually(() => expect(lastLook).toHaveBeenCalled());
  expect(cleanUp).not.toHaveBeenCalled();
  arrive();
  await eventually(() => expect(cleanUp).toHaveBeenCalled());
  await app.clock.advance(500);
  await installed;
});

test("what is being installed stays as it is, whatever a check finds meanwhile", async () => {
  feed.offer("1.6.0");
  const app = start();
  await app.firstCheck();
  const findNewer = (version: string) => async () => {
    feed.offer(version);
    await app.service.checkForUpdates();
  };
  // Version 1.7.0 turns up during the cleanup and 1.8.0 while the installer starts, both after
  // 1.6.0 was chosen.
  cleanUp.mockImplementationOnce(findNewer("1.7.0"));
  app.installer.mockImplementationOnce(findNewer("1.8.0"));
  const installed = app.service.installUpdate();
  await eventually(() => expect(app.service.getUpdateStatus().version).toBe("1.7.0"));
  // The download of 1.7.0 has to end before the clock moves on, so that a finished newer package
  // is there when the installer is called.
  await settled(app.service);
  await app.clock.advance(500);
  await installed;
  expect(app.installer.mock.calls[0]?.[0]).toMatch(/1\.6\.0\.package$/);
  expect(app.packages()).toContain("1.6.0.package");
  // After a success the service keeps its promise, so this call gets the old answer although newer
  // versions are known.
  await app.service.installUpdate();
  expect(app.installer).toHaveBeenCalledOnce();
});

test("when the installer doesn't start, the application stays and the hourly checks go on", async () => {
  feed.offer("1.6.0");
  const app = start();
  await app.firstCheck();
  app.installer.mockRejectedValueOnce(new Error("The installer could not be started."));
  // The handler is attached at once, because the rejection comes while the clock is being moved,
  // before `answer` is awaited.
  const answer = app.service.installUpdate().catch((error) => error.message);
  await eventually(() => expect(cleanUp).toHaveBeenCalled());
  await app.clock.advance(500);
  expect(await answer).toBe("The installer could not be started.");
  expect(app.requestQuit).not.toHaveBeenCalled();
  const checks = feed.asked.length;
  // The hourly timer was stopped before the installer was called, so a further request proves that
  // it was started again.
  await app.clock.advance(3_600_000);
  await eventually(() => expect(feed.asked.length).toBeGreaterThan(checks));
});

test.each([
  ["darwin", 1, "is whole"],
  ["darwin", 0, "was changed"],
  ["win32", 0, "is whole"],
] as const)(
  "quitting on %s, even twice, starts %i installers when the package %s",
  async (osName, count, state) => {
    feed.offer("1.6.0");
    const app = start({ osName });
    await app.firstCheck();
    const path = join(app.folder, "updates", "1.6.0.package");
    if (state === "was changed") writeFileSync(path, "something else");
    await Promise.all([app.client.applicationEnds(), app.client.applicationEnds()]);
    // A count of 0 makes an empty list, which means no call at all. Quitting passes `startAgain:
    // false`, while the user's own wish to install passes true.
    expect(app.installer.mock.calls).toEqual(Array(count).fill([path, { startAgain: false }]));
  },
);

test("the beta channel brings pre-releases at once, and takes them along when it goes", async () => {
  feed.offer("1.6.0-beta.1");
  const app = start();
  await app.firstCheck();
  app.service.setBetaChannel(true);
  // The first two messages belong to the first check, which found nothing. The clock isn't moved:
  // switching the channel on checks by itself.
  await eventually(() => expect(app.told().slice(2)).toEqual(WHOLE));
  expect(app.packages()).toEqual(["1.6.0-beta.1.package"]);

  app.service.setBetaChannel(false);
  expect(app.service.getUpdateStatus()).toEqual({
    ...{ checking: false, available: false, downloaded: false },
  });
  expect(app.packages()).toEqual([]);
  expect(app.told().at(-1)).toBe("update-not-available");
  await expect(app.service.installUpdate()).rejects.toThrow("No update downloaded");

  // The same while it is on its way, and once more on.
  let goOn = () => {};
  // Holds back the part at place 1 until `goOn` is called, so that the channel can be switched off
  // in the middle of a download.
  feed.onSend = (part, place) =>
    place === 1 ? new Promise((resolve) => (goOn = () => resolve(part))) : part;
  app.service.setBetaChannel(true);
  await eventually(() => expect(app.packages()).toEqual(["1.6.0-beta.1.package.part"]));
  app.service.setBetaChannel(false);
  await eventually(() => expect(app.packages()).toEqual([]));
  // The late part of the abandoned download must neither bring its file back nor be reported as an
  // error.
  goOn();
  feed.onSend = (part) => part;
  app.service.setBetaChannel(true);
  await eventually(() => expect(app.service.getUpdateStatus().downloaded).toBe(true));
  expect(app.told()).not.toContain("update-error");
});

test("who asks for pre-releases while another version is on its way gets the better one", async () => {
  feed.offer("1.6.0");
  feed.offer("1.7.0-beta.1");
  const app = start();
  // The first part arrives and the others never do, so 1.6.0 can't finish. The test passes only if
  // its download is given up for 1.7.0-beta.1, which ranks higher.
  feed.onSend = (part, place) => (place === 0 ? part : new Promise(() => {}));
  await app.clock.advance(5000);
  await eventually(() => expect(app.packages()).toEqual(["1.6.0.package.part"]));
  feed.onSend = (part) => part;
  app.service.setBetaChannel(true);
  await eventually(() => expect(app.packages()).toEqual(["1.7.0-beta.1.package"]));
});

test("only the first start of a newer version tells, and renews every drive's backup", () => {
  const info = (folder: string, version: string) =>
    start({ folder, version }).service.getPostUpdateInfo();
  const { folder, service } = start({ version: "1.5.0" });
  const needsRenewal = () => ConfigService.getInstance().needsPostUpdateMetadataSync();
  expect([service.getPostUpdateInfo(), needsRenewal()]).toEqual([
    { show: false, version: "1.5.0" },
    false,
  ]);
  expect([info(folder, "1.6.0"), needsRenewal()]).toEqual([{ show: true, version: "1.6.0" }, true]);
  expect(info(folder, "1.6.0").show).toBe(false);
  // Going back to 1.5.9 shows nothing but is noted, so the 1.6.0 that follows counts as newer once
  // more.
  expect(info(folder, "1.5.9").show).toBe(false);
  expect(info(folder, "1.6.0").show).toBe(true);
});
