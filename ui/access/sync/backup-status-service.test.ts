/*
 * Holds two status requests open on a stubbed bridge and answers them in reverse, to check that
 * the caller who asked first also gets the newer status.
 */
import { afterEach, expect, it, vi } from "vitest";
import { backupStatusService } from "./backup-status-service";

afterEach(() => vi.unstubAllGlobals());

it("goes on showing the newest status when an older answer comes in behind it", async () => {
  const answers: ((status: object) => void)[] = [];
  const getSyncStatus = () => new Promise((resolve) => answers.push(resolve));
  vi.stubGlobal("zelvanti", { api: { backup: { getSyncStatus } } });

  // Both calls reach the stub before their first await, so both resolvers are in the array by the
  // next line.
  const [atTheStart, atTheEnd] = [1, 2].map(() => backupStatusService.getSyncStatus());
  answers[1]?.({ status: "synced" });
  expect(await atTheEnd).toEqual({ status: "synced" });
  answers[0]?.({ status: "syncing" });
  expect(await atTheStart).toEqual({ status: "synced" });
});
