import { randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it } from "vitest";
import { PathManager } from "../../app/paths";
import { useTestPlatform } from "../../platform/test-platform";
import { CloudKnowledge } from "./cloud-knowledge";
import type { SyncStateFile } from "./cloud-vault";

const knowledge = CloudKnowledge.getInstance();

beforeEach(() => {
  useTestPlatform();
  PathManager.getInstance().ensureDirectories();
});

function board(by: "here" | "elsewhere", dbVersion: number, ...devices: string[]): SyncStateFile {
  const times = { platform: "win32", registeredAt: "x" };
  return {
    syncProtocolVersion: 1,
    primaryAccount: "asha@example.com",
    dbVersion,
    dbSchemaVersion: 5,
    lastModifiedByDevice: by,
    lastModifiedAt: `${by} ${dbVersion}`,
    devices: devices.map((deviceId) => {
      const lastSyncedAt = deviceId === by ? `${by} ${dbVersion}` : `${deviceId} 40`;
      return { deviceId, deviceName: deviceId, ...times, lastSyncedAt };
    }),
  };
}

/** Written by a computer that took over before this one's last backup had arrived. */
function boardWithout(lastSync: string, found: SyncStateFile): SyncStateFile {
  const devices = found.devices.map((device) => ({ ...device, lastSyncedAt: lastSync }));
  return { ...found, devices };
}

describe("whether the cloud's data is newer", () => {
  const both = ["here", "elsewhere"];
  it.each([
    ["the same board", board("here", 40, ...both), 40, false],
    ["the same board, edits here", board("here", 40, ...both), 42, false],
    ["a higher number elsewhere", board("elsewhere", 41, ...both), 40, true],
    ["an equal number, edits on both", board("elsewhere", 41, ...both), 41, true],
    ["a lower number, edits on both", board("elsewhere", 41, ...both), 45, true],
    ["written elsewhere, nothing new on either", board("elsewhere", 40, ...both), 40, false],
    [
      "written without the last backup from here",
      boardWithout("here 39", board("elsewhere", 40, ...both)),
      40,
      true,
    ],
    ["a board that no longer lists this computer", board("elsewhere", 40, "elsewhere"), 40, true],
  ])("%s", (_case, found, localVersion, isNewer) => {
    knowledge.boardSent(board("here", 40, ...both));
    expect(knowledge.isNewerThanLocal(found, localVersion)).toBe(isNewer);
  });

  it("takes everything here for unsent while nothing is known", () => {
    expect(knowledge.isNewerThanLocal(board("elsewhere", 3), 40)).toBe(true);
    expect(knowledge.hasUnsentEdits(40, board("here", 40, ...both))).toBe(true);
  });

  it("knows data of another computer by that one's entry, though it was never listed itself", () => {
    knowledge.tookOver(board("elsewhere", 40, "elsewhere"));
    const later = board("elsewhere", 41, "elsewhere");
    expect(knowledge.hasUnsentEdits(40, later)).toBe(false);
    expect(knowledge.hasUnsentEdits(40, board("here", 41, "third"))).toBe(true);
  });

  it("tells a board of its own whose answer was lost from one that it wrote before its disk was put back", () => {
    knowledge.boardSent(board("here", 40, ...both));
    const found = board("here", 41, ...both);
    expect(knowledge.isNewerThanLocal(found, 42)).toBe(true);
    knowledge.boardIsBeingSent(found);
    expect(knowledge.isNewerThanLocal(found, 42)).toBe(false);
  });

  it("does the same once the drive was empty", () => {
    knowledge.nothingSent();
    expect(knowledge.isNewerThanLocal(board("elsewhere", 3), 40)).toBe(true);
    expect(knowledge.hasUnsentEdits(40, board("here", 40, ...both))).toBe(true);
  });
});

describe("what is known holds for one database only", () => {
  const both = ["here", "elsewhere"];
  const path = () => PathManager.getInstance().getDatabasePath();
  const isKnown = () => !knowledge.isNewerThanLocal(board("here", 40, ...both), 40);

  beforeEach(() => {
    writeFileSync(path(), randomBytes(4096));
    knowledge.boardIsBeingSent(board("here", 40, ...both));
    knowledge.imageIsBeingSent("image");
    knowledge.boardSent(board("here", 40, ...both));
    knowledge.copyIsKnown("zelvanti.unsent-1.db");
  });

  it("and not for one that was put in its place", () => {
    expect([isKnown(), knowledge.knowsImage("image")]).toEqual([true, true]);
    writeFileSync(path(), randomBytes(4096));
    expect([isKnown(), knowledge.knowsImage("image")]).toEqual([false, false]);
    expect(knowledge.hasUnsentEdits(40, board("here", 40, ...both))).toBe(true);
    expect(knowledge.isCopyKnown("zelvanti.unsent-1.db")).toBe(true);
  });

  it("goes on after a swap", () => {
    writeFileSync(path(), randomBytes(4096));
    knowledge.tookOver(board("elsewhere", 41, ...both), "theirs");
    expect([isKnown(), knowledge.knowsImage("image"), knowledge.knowsImage("theirs")]).toEqual([
      true,
      true,
      true,
    ]);
  });

  it("is believed once where an older version wrote it without naming the database", () => {
    const note = join(PathManager.getInstance().getVaultRoot(), "cloud-knowledge.json");
    const { database: _, ...older } = JSON.parse(readFileSync(note, "utf8"));
    writeFileSync(note, JSON.stringify(older));
    expect(isKnown()).toBe(true);
    knowledge.acceptBoard(board("here", 40, ...both));
    writeFileSync(path(), randomBytes(4096));
    expect(isKnown()).toBe(false);
  });
});

it("gives its boards rising times, also after the clock was put back", () => {
  const time = "2099-01-01T10:00:00.000Z";
  knowledge.boardIsBeingSent({ lastModifiedAt: time });
  expect(knowledge.timeOfNextBoard(null, "here")).toBe("2099-01-01T10:00:00.001Z");
  const found = board("elsewhere", 41, "here");
  for (const device of found.devices) device.lastSyncedAt = "2099-01-02T10:00:00.000Z";
  expect(knowledge.timeOfNextBoard(found, "here")).toBe("2099-01-02T10:00:00.001Z");
  expect(knowledge.timeOfNextBoard(found, "elsewhere")).toBe("2099-01-01T10:00:00.001Z");
});

it("remembers an image of its own until its board has followed", () => {
  knowledge.imageSent("asha", "image");
  expect(knowledge.lacksBoard("image")).toBe(true);
  knowledge.boardSent(board("here", 40, "here"));
  expect(knowledge.lacksBoard("image")).toBe(false);
});

it("goes on listing other computers only when it knows the board", () => {
  const found = board("here", 40, "here", "elsewhere");
  knowledge.boardSent(found);
  expect(knowledge.boardToContinue(found)).toBe(found);
  expect(knowledge.boardToContinue(board("elsewhere", 41, "elsewhere"))).toBeNull();
  knowledge.startNewBoard();
  expect(knowledge.boardToContinue(found)).toBeNull();
});

it("sends images to a new object after a take-over, for each drive until its bundle names one", () => {
  const toOverwrite = (drive: string) => knowledge.imageToOverwrite(drive, "known");
  expect(toOverwrite("asha")).toBe("known");
  knowledge.lockIsBeingTakenOver();
  expect([toOverwrite("asha"), toOverwrite("rohan")]).toEqual([null, null]);
  knowledge.imageSent("asha", "new");
  expect(toOverwrite("asha")).toBe("new");
  knowledge.bundleSent("asha");
  expect([toOverwrite("asha"), toOverwrite("rohan")]).toEqual(["known", null]);
  knowledge.lockIsBeingTakenOver();
  expect(toOverwrite("asha")).toBeNull();
});
