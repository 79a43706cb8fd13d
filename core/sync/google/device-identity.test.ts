import { cpSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { type TestPlatform, useTestPlatform } from "../../platform/test-platform";
import { getSyncDeviceIdentity } from "./device-identity";

let platform: TestPlatform;
let file: string;

beforeEach(() => {
  platform = useTestPlatform({ osName: "darwin" });
  file = join(platform.application.folders.userData, "device.json");
});

const deviceId = () => getSyncDeviceIdentity()?.deviceId;
const onHardware = (id: string) => {
  platform.application.hardwareId = () => id;
};

test("a computer keeps its identity from start to start", () => {
  const first = getSyncDeviceIdentity();
  expect(first).toMatchObject({ deviceName: "Test computer", platform: "darwin" });
  expect(getSyncDeviceIdentity()).toEqual(first);
});

test("an installation copied to another computer is another one there", () => {
  const first = deviceId();
  const copied = readFileSync(file);
  onHardware("other-hardware");
  const second = deviceId();
  expect(second).not.toBe(first);
  expect(deviceId()).toBe(second);

  writeFileSync(file, copied);
  onHardware("test-hardware");
  expect(deviceId()).toBe(first);
});

test("a copy of the data folder is another computer, a link to it is the same one", () => {
  const { userData } = platform.application.folders;
  const first = deviceId();
  symlinkSync(userData, `${userData}-link`, "junction");
  useTestPlatform({ folder: `${userData}-link` });
  expect(deviceId()).toBe(first);
  cpSync(userData, `${userData}-copy`, { recursive: true });
  useTestPlatform({ folder: `${userData}-copy` });
  const copy = deviceId();
  expect(copy).not.toBe(first);
  expect(deviceId()).toBe(copy);
});

test("hardware that can't be told for once changes nothing, and is noted when it can", () => {
  onHardware("");
  const first = deviceId();
  onHardware("known-now");
  expect(deviceId()).toBe(first);
  onHardware("");
  expect(deviceId()).toBe(first);
  onHardware("another");
  expect(deviceId()).not.toBe(first);
});

test("a damaged file gives a new identity, one that can't be kept gives none", () => {
  writeFileSync(file, '{"deviceId":" "}');
  const fresh = deviceId();
  expect(fresh).toMatch(/^[0-9a-f-]{36}$/);
  vi.spyOn(platform.application, "folders", "get").mockReturnValue({
    ...platform.application.folders,
    userData: join(file, "no folder"),
  });
  expect(getSyncDeviceIdentity()).toBeNull();
});

test("a computer without a name gets a general one", () => {
  platform.application.computerName = () => " ";
  expect(getSyncDeviceIdentity()?.deviceName).toBe("Unknown device");
});
