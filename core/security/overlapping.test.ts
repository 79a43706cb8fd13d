/** Signing in and out at the same time, in the orders that a hurried user or a slow network makes. */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { platform, usePlatform } from "../platform/platform";
import { DatabaseService } from "../store/database";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import { OSKeystoreService } from "./key-ring-store";
import { OnboardingService } from "./onboarding-service";
import { SecurityService } from "./security-service";
import { useTestComputer } from "./test-computer";

const PASSWORD = "Correct-Horse-9";
const security = SecurityService.getInstance();
const database = DatabaseService.getInstance();

beforeEach(async () => {
  useTestComputer({ osName: "darwin" });
  expect(await OnboardingService.getInstance().setupMasterPassword(PASSWORD)).toBe(true);
  await security.logout();
});

afterEach(async () => {
  vi.restoreAllMocks();
  await security.performCleanup();
});

it("a sign-out during a sign-in leaves the vault closed", async () => {
  const signIn = security.authenticate(PASSWORD);
  await security.logout();
  expect(await signIn).toBe(false);
  expect([database.isOpen(), security.isAuthenticated()]).toEqual([false, false]);
  expect(await security.authenticate(PASSWORD)).toBe(true);
});

it("a device prompt that is answered after a sign-out opens nothing", async () => {
  const prompt = holdDevice();
  const unlock = security.authenticateWithBiometrics();
  await prompt.shown;
  expect(await security.authenticate(PASSWORD)).toBe(true);
  await security.logout();
  prompt.answer();
  expect(await unlock).toEqual({ success: false, error: expect.stringContaining("Signed out") });
  expect([database.isOpen(), security.isAuthenticated()]).toEqual([false, false]);
});

it("a sign-in waits for a sign-out that still needs the vault", async () => {
  expect(await security.authenticate(PASSWORD)).toBe(true);
  let finishBackup = () => {};
  vi.spyOn(BackgroundTaskManager.getInstance(), "finishBeforeSignOut").mockReturnValue(
    new Promise((resolve) => {
      finishBackup = resolve;
    }),
  );
  const signOut = security.logout();
  const signIn = security.authenticate(PASSWORD);
  finishBackup();
  await signOut;
  expect(database.isOpen()).toBe(false);
  expect(await signIn).toBe(true);
  expect([database.isOpen(), security.isAuthenticated()]).toEqual([true, true]);
});

it("a vault that is closed while it is being made is undone, and can be made again", async () => {
  useTestComputer();
  const onboarding = OnboardingService.getInstance();
  const setUp = onboarding.setupMasterPassword(PASSWORD);
  await security.logout();
  expect(await setUp).toBe(false);
  expect([database.isOpen(), security.isAuthenticated()]).toEqual([false, false]);
  expect(await onboarding.setupMasterPassword(PASSWORD)).toBe(true);
  expect(database.isOpen()).toBe(true);
});

it("of two vaults made at once the first one stays whole", async () => {
  useTestComputer();
  const onboarding = OnboardingService.getInstance();
  const setUps = [PASSWORD, "Battery-Staple-7"].map((word) => onboarding.setupMasterPassword(word));
  expect(await Promise.all(setUps)).toEqual([true, false]);
  await security.logout();
  expect(await security.authenticate(PASSWORD)).toBe(true);
});

it("tokens that Google renews after a sign-out ask nobody to unlock the device", async () => {
  const prompt = holdDevice();
  prompt.answer();
  const keystore = OSKeystoreService.getInstance();
  expect(await keystore.storeEncryptedOAuthData("asha@example.com", { access_token: "a" })).toBe(
    false,
  );
  expect(prompt.count()).toBe(0);
});

/** The device asks its user, who takes the time that the test gives. */
function holdDevice() {
  const current = platform();
  const { deviceUnlock } = current;
  let prompts = 0;
  let show = () => {};
  let answer = () => {};
  const shown = new Promise<void>((resolve) => {
    show = resolve;
  });
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  usePlatform({
    ...current,
    deviceUnlock: {
      ...deviceUnlock,
      async run(program, line, limitMs) {
        if (line.includes('"decrypt"')) {
          prompts += 1;
          show();
          await answered;
        }
        return deviceUnlock.run(program, line, limitMs);
      },
    },
  });
  return { shown, answer: () => answer(), count: () => prompts };
}
