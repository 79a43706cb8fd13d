import { beforeEach, expect, test, vi } from "vitest";
import type { AppModeSnapshot } from "../../common/records/app-mode";
import { AnalyticsService } from "../app/analytics";
import { type TestPlatform, useTestPlatform } from "../platform/test-platform";
import { AppModeService, buildAppModeSnapshot, checkWriteAllowed } from "./app-mode";
import { EventBroadcaster } from "./event-broadcaster";

let machine: TestPlatform;
let mode: AppModeService;
let heard: AppModeSnapshot[];
let minute = 0;

beforeEach(() => {
  machine = useTestPlatform();
  mode = new AppModeService();
  heard = [];
  mode.onModeChanged((snapshot) => heard.push(snapshot));
});

const now = () => `2026-04-01T10:${String(minute++ % 60).padStart(2, "0")}:00.000Z`;
const passed = <State extends string>(state: State) => ({ ok: true, state, updatedAt: now() });
const closed = <State extends string>(state: State) => ({ ok: false, state, updatedAt: now() });

test("names the first gate that isn't open", () => {
  expect(buildAppModeSnapshot({}).primaryBlockingGate).toBe("syncLock");
  const gates = { syncLock: passed("held" as const), dataUpToDate: closed("failed" as const) };
  expect(buildAppModeSnapshot(gates).primaryBlockingGate).toBe("dataUpToDate");
  const open = {
    syncLock: passed("held" as const),
    dataUpToDate: passed("upToDate" as const),
    schemaCompatible: passed("ready" as const),
  };
  expect(buildAppModeSnapshot(open)).toStrictEqual({ mode: "read_write", gates: open });
});

test("tells its listeners of every report but an equal one", () => {
  const held = passed("held" as const);
  mode.reportGateStatus("syncLock", held);
  mode.reportGateStatus("syncLock", { ...held });
  expect(heard).toHaveLength(1);
  mode.reportGateStatus("syncLock", passed("held"));
  expect(heard).toHaveLength(2);
  mode.reset();
  mode.reset();
  expect(heard.slice(2)).toEqual([
    { mode: "read_only", gates: {}, primaryBlockingGate: "syncLock" },
  ]);
});

test("counts turning read-only once, and never while a gate is at work", () => {
  const track = vi.spyOn(AnalyticsService.getInstance(), "track");
  mode.reportGateStatus("syncLock", closed("acquiring"));
  expect(track).not.toHaveBeenCalled();
  const blocked = { ...closed("blocked" as const), holderDeviceName: "Asha's laptop" };
  mode.reportGateStatus("syncLock", blocked);
  mode.reportGateStatus("syncLock", { ...blocked, updatedAt: now() });
  expect(track.mock.calls).toEqual([
    [
      "app_mode_read_only",
      { primary_blocking_gate: "syncLock", sync_lock_state: "blocked", has_holder: true },
    ],
  ]);
  mode.reportGateStatus("syncLock", passed("held"));
  mode.reportGateStatus("dataUpToDate", closed("checking"));
  mode.reportGateStatus("dataUpToDate", closed("signInRequired"));
  expect(track.mock.lastCall?.[1]).toEqual({
    primary_blocking_gate: "dataUpToDate",
    data_up_to_date_state: "signInRequired",
  });
  expect(track).toHaveBeenCalledTimes(2);
});

test("tells the asking window of a refused change, or the main one when that is gone", () => {
  const asking = { ...machine.window, push: vi.fn() };
  EventBroadcaster.getInstance().setMainWindow(machine.window);
  expect(checkWriteAllowed(asking)).toBe(false);
  expect(asking.push).toHaveBeenCalledExactlyOnceWith("write-blocked", {});
  expect(machine.pushes).toEqual([]);

  expect(checkWriteAllowed({ ...asking, isDestroyed: () => true })).toBe(false);
  expect(checkWriteAllowed()).toBe(false);
  expect(machine.pushes).toHaveLength(2);
});
