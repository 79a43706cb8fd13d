import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { SessionManager } from "../keys/session";
import { takingIn } from "../keys/stay-signed-in";
import { AppModeService } from "../notices/app-mode";
import { ManualClock } from "../platform/clock";
import { DatabaseService } from "../store/database";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import { SecurityService } from "./security-service";
import { useTestComputer } from "./test-computer";

const security = SecurityService.getInstance();
const database = DatabaseService.getInstance();
const tasks = BackgroundTaskManager.getInstance();
const appMode = AppModeService.getInstance();

let clock: ManualClock;
/** What happened, in order, with whether the vault was open then. */
let events: [string, boolean][];

beforeEach(async () => {
  clock = new ManualClock();
  useTestComputer({ clock });
  await database.createDatabase(Buffer.alloc(32, 1));
  SessionManager.getInstance().createSession();
  appMode.reportGateStatus("syncLock", { ok: true, state: "held", updatedAt: "" });
  events = [];
  const record = (name: string) => void events.push([name, database.isOpen()]);
  vi.spyOn(tasks, "onUserLogout").mockImplementation(() => record("background work stopped"));
  vi.spyOn(tasks, "finishBeforeSignOut").mockImplementation(async () => record("last backup"));
  vi.spyOn(tasks, "releaseLockAtSignOut").mockImplementation(async () => {
    record(appMode.getSnapshot().gates.syncLock ? "released too early" : "released after reset");
  });
});

afterEach(async () => {
  await security.performCleanup();
  vi.restoreAllMocks();
});

it("finishes the backup and gives the lock back while the vault is still open", async () => {
  await security.logout();
  expect(events).toEqual([
    ["background work stopped", true],
    ["last backup", true],
    ["released after reset", true],
  ]);
  expect(database.isOpen()).toBe(false);
  expect(security.isAuthenticated()).toBe(false);
});

it("makes no release when this computer doesn't hold the lock", async () => {
  appMode.reset();
  await security.logout();
  expect(events.map(([name]) => name)).toEqual(["background work stopped", "last backup"]);
});

it("has done everything at once when the process is about to die", () => {
  void security.performCleanup({ releaseLock: false });
  expect(events).toEqual([["background work stopped", true]]);
  expect(database.isOpen()).toBe(false);
  expect(security.getCurrentDatabaseKey()).toBeNull();
  expect(appMode.getSnapshot().gates).toEqual({});
});

it("closes the vault even when a step before it fails", async () => {
  vi.spyOn(SessionManager.getInstance(), "clearSession").mockImplementationOnce(() => {
    throw new Error("no");
  });
  await expect(security.performCleanup({ releaseLock: true })).rejects.toThrow("no");
  expect(database.isOpen()).toBe(false);
});

it("waits 30 s for a paper, 30 s for the backup and 10 s for the lock; all who ask share one sign-out", async () => {
  const forever = () => new Promise<void>(() => {});
  let isIn = () => {};
  void takingIn(() => new Promise<void>((resolve) => (isIn = resolve)));
  vi.spyOn(tasks, "finishBeforeSignOut").mockImplementation(forever);
  vi.spyOn(tasks, "releaseLockAtSignOut").mockImplementation(forever);
  let isDone = false;
  void security.logout();
  void security.performCleanup({ releaseLock: true }).then(() => {
    isDone = true;
  });
  await clock.advance(69_999);
  expect([isDone, database.isOpen()]).toEqual([false, true]);
  await clock.advance(1);
  expect([isDone, database.isOpen()]).toEqual([true, false]);
  expect(tasks.releaseLockAtSignOut).toHaveBeenCalledOnce();
  // The next test's sign-out would wait for it.
  isIn();
});
