import { rmSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import { troubleDeviceUnlock } from "../../standins/device-unlock/controls";
import { openDeviceUnlock } from "../platform/device-unlock";
import type { ProgramOutcome } from "../platform/platform";
import { useTestPlatform } from "../platform/test-platform";
import { useTestComputer } from "../security/test-computer";
import { HardwareKeyService } from "./hardware-key";
import { MacHardwareKeyService } from "./mac-hardware-key";
import { WindowsHardwareKeyService } from "./windows-hardware-key";

const PDK = Buffer.alloc(32, 7);

/** Answers every request alike. */
function useProgram(outcome: Partial<ProgramOutcome>): void {
  const ended: ProgramOutcome = { ended: "by-itself", exitCode: 0, output: "", errorOutput: "" };
  useTestPlatform({ deviceUnlock: async () => ({ ...ended, ...outcome }) });
}

it.each<[string | undefined, string]>([
  [undefined, "Biometric authentication failed. Please use your master password."],
  ["not available", "Biometric authentication failed. Please use your master password."],
  ["Canceled by user", "USER_CANCELLED"],
  ["OSStatus -128", "USER_CANCELLED"],
  [
    "Authentication FAILED",
    "Biometric authentication failed. Please try again or use your master password.",
  ],
  ["OSStatus -25300", "Recovery key not found. Please use your master password."],
  ["It timed out", "Authentication timed out. Please try again or use your master password."],
  [
    "Touch ID is Not Available",
    "Biometric authentication not available. Please use your master password.",
  ],
  ["whatever", "Biometric authentication failed. Please use your master password."],
])("on macOS %j reads %j", (error, sentence) => {
  expect(new MacHardwareKeyService().parseSidecarError(error)).toBe(sentence);
});

it.each<[string, string, string]>([
  ["The operation was canceled", "USER_CANCELLED", "USER_CANCELLED"],
  [
    "Canceled",
    "Windows Hello authentication failed. Please use your master password.",
    "Windows Hello authentication failed. Please try again.",
  ],
  [
    "Key not found",
    "Recovery key not found. Please use your master password.",
    "Recovery key not found. Please contact support.",
  ],
])("on Windows %j reads %j at sign-in", (error, login, reset) => {
  const windows = new WindowsHardwareKeyService();
  expect(windows.parseSidecarError(error)).toBe(login);
  expect(windows.parseSidecarError(error, "password-reset")).toBe(reset);
});

it.each<[Partial<ProgramOutcome>, string]>([
  [{ ended: "at-limit" }, "Authentication timed out. Please try again."],
  [{ ended: "not-started" }, "Hardware authentication unavailable."],
  [{ exitCode: 1 }, "Authentication failed. Please try again."],
  [{ output: '{"success":true}\n{"success":true}' }, "Hardware authentication unavailable."],
  [{ output: "null" }, "Hardware authentication unavailable."],
])("a run that ends with %j reads %j", async (outcome, error) => {
  useProgram(outcome);
  const mac = new MacHardwareKeyService();
  expect(await mac.getPDKForLogin(null, "sign in")).toEqual({ success: false, error });
});

it("gives the window its focus back after the Windows Hello prompt, whatever came of it", async () => {
  const { window } = useTestPlatform();
  const steps: string[] = [];
  window.setAlwaysOnTop = async (on) => void steps.push(`on top: ${on}`);
  window.focus = async () => void steps.push("focus");
  const prompt = new WindowsHardwareKeyService().withHelloFocus(async () => {
    steps.push("prompt");
    throw new Error("dismissed");
  });
  await expect(prompt).rejects.toThrow("dismissed");
  expect(steps).toEqual(["on top: false", "prompt", "focus"]);
});

describe("the program", () => {
  it.each(["darwin", "win32"] as const)("keeps and gives back a key on %s", async (osName) => {
    const { application } = useTestComputer({ osName });
    const service = HardwareKeyService.getInstance();
    expect(await service.isAvailable()).toBe(true);
    const { data: sealed = null } = await service.storePDK(PDK);
    expect(await service.getPDKForPasswordReset(sealed, "check")).toEqual({
      success: true,
      data: PDK,
    });
    expect(await service.getBiometricType()).toBe(osName === "darwin" ? "touchid" : "windowshello");
    rmSync(join(application.folders.userData, "device-unlock"), { recursive: true });
    const error = osName === "darwin" ? /Recovery key not found/ : /Authentication failed/;
    expect((await service.getPDKForLogin(sealed, "sign in")).error).toMatch(error);
  });

  it("is not asked to unlock when Windows Hello isn't set up", async () => {
    const { application } = useTestComputer();
    troubleDeviceUnlock(application.folders.userData, {
      "check-enrollment": { kind: "data", text: "not_enrolled" },
      decrypt: { kind: "silence" },
    });
    expect(await HardwareKeyService.getInstance().getPDKForLogin("sealed", "")).toEqual({
      success: false,
      error: "Windows Hello is not set up. Please set up Windows Hello first.",
    });
  });

  it("is ended at the limit when it says nothing", async () => {
    const { application, deviceUnlock } = useTestComputer();
    troubleDeviceUnlock(application.folders.userData, { decrypt: { kind: "silence" } });
    const program = deviceUnlock.programPath() as string;
    expect(await deviceUnlock.run(program, '{"action":"decrypt"}', 400)).toMatchObject({
      ended: "at-limit",
      output: "",
    });
  });

  it("is waited for when the application ends only while it takes a key", async () => {
    const run = vi.spyOn(useTestComputer({ osName: "darwin" }).deviceUnlock, "run");
    const mac = new MacHardwareKeyService();
    await mac.storePDK(PDK);
    await mac.updatePDK(PDK);
    await mac.getPDKForLogin(null, "sign in");
    await mac.getBiometricType();
    const isQuestion = run.mock.calls.map(([, line, , is]) => [JSON.parse(line).action, is]);
    expect(Object.fromEntries(isQuestion)).toEqual({
      setup: false,
      update: false,
      decrypt: true,
      "biometric-type": true,
    });
  });

  it("that can't be started says why", async () => {
    const options = {
      osName: "darwin",
      isPackaged: true,
      resources: "/no",
      dataFolder: "/no",
    } as const;
    const missing = openDeviceUnlock(options);
    const program = missing.programPath() as string;
    expect(await missing.run(program, "{}", 1000)).toMatchObject({
      ended: "not-started",
      errorOutput: expect.stringContaining("ENOENT"),
    });
  });
});
