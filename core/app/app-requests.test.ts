import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { platform } from "../platform/platform";
import { type TestPlatform, useTestPlatform } from "../platform/test-platform";
import { appRequests, linkRequests, tourRequests, windowRequests } from "./app-requests";
import { logger } from "./log";
import { PathManager } from "./paths";
import { RequestRegistry } from "./requests";

let machine: TestPlatform;
beforeEach(() => {
  vi.restoreAllMocks();
  machine = useTestPlatform();
});

test("keeps finished tours, by their names only", () => {
  expect(tourRequests.isCompleted("welcome")).toBe(false);
  expect(tourRequests.markCompleted("welcome")).toBe(true);
  expect(tourRequests.isCompleted("welcome")).toBe(true);
  for (const id of ["", undefined, 7]) {
    expect(tourRequests.markCompleted(id as string)).toBe(false);
    expect(tourRequests.isCompleted(id as string)).toBe(false);
  }
});

test("opens web and mail links and nothing else", async () => {
  const info = vi.spyOn(logger, "info");
  const opened = ["https://example.com/a?code=1", "http://example.com/", "mailto:help@example.com"];
  for (const link of opened)
    expect(await linkRequests.openExternal(link)).toEqual({ success: true });
  const refused = ["file:///etc/passwd", "javascript:alert(1)", "zelvanti://x", "example.com", ""];
  for (const link of refused)
    expect(await linkRequests.openExternal(link), link).toMatchObject({ success: false });
  expect(machine.opened).toEqual(opened);
  expect(info.mock.calls.map(([, shown]) => shown)).toEqual([
    "https://example.com",
    "http://example.com",
    "mailto:",
  ]);
});

test("opens the vault's folder only inside the data folder", async () => {
  const { userData } = platform().application.folders;
  expect(await appRequests.openVaultFolder()).toEqual({ success: true });
  expect(machine.opened).toEqual([PathManager.getInstance().getVaultRoot()]);

  const root = vi.spyOn(PathManager.getInstance(), "getVaultRoot");
  for (const outside of [`${userData}-copy`, join(userData, "..")]) {
    root.mockReturnValue(outside);
    expect(await appRequests.openVaultFolder()).toEqual({
      success: false,
      error: "Invalid vault path",
    });
  }
  // Its name only begins like the way out.
  root.mockReturnValue(join(userData, "..vault"));
  expect(await appRequests.openVaultFolder()).toEqual({ success: true });
});

test("a window controls itself, and outside of a request none is meant", async () => {
  const requests = new RequestRegistry({ checkWriteAllowed: () => true, blockingGate: () => "" });
  requests.add({ window: windowRequests });
  const other = { ...machine.window, maximize: vi.fn(), setFullScreen: vi.fn() };
  const maximize = vi.spyOn(machine.window, "maximize");
  await requests.answer("window.maximize", [], other);
  await requests.answer("window.toggleFullScreen", [], other);
  expect(other.maximize).toHaveBeenCalledOnce();
  expect(other.setFullScreen).toHaveBeenCalledWith(true);
  expect(maximize).not.toHaveBeenCalled();
  expect(await windowRequests.isMaximized()).toBe(false);
  await windowRequests.toggleFullScreen();
});
