/** Signing in and out at the same time, in the orders that a hurried user or a slow network makes. */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { RequestRegistry } from "../app/requests";
import { OSKeystoreService } from "../keys/key-ring-store";
import { type AppWindow, platform, usePlatform } from "../platform/platform";
import { DatabaseService } from "../store/database";
import { EncryptionService } from "../store/encryption";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import { onboarding } from "./onboarding-requests";
import { OnboardingService } from "./onboarding-service";
import { security as securityFeature, securityRequests } from "./security-requests";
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

it.each([
  ["security.verifyPassword", PASSWORD],
  ["security.authenticateWithBiometrics", "sign in"],
])("%s opens nothing behind the login screen of a window loaded anew", async (operation, by) => {
  const ask = askingPages();
  const signIn = ask(1, operation, by);
  const nextPage = ask(2, "security.checkAuth");
  await signIn;
  expect([await nextPage, database.isOpen(), security.isAuthenticated()]).toEqual(
    Array(3).fill(false),
  );
  expect(await ask(2, "security.verifyPassword", PASSWORD)).toBe(true);
});

it("a vault whose page was loaded anew while it was being made is left to the new page", async () => {
  useTestComputer();
  const ask = askingPages();
  const setUp = ask(1, "onboarding.setupPassword", PASSWORD);
  expect(await ask(2, "onboarding.getStep")).toBe("password");
  expect(await setUp).toBe(false);
  expect(await ask(2, "onboarding.setupPassword", "Battery-Staple-7")).toBe(true);
});

it("a window that is loaded anew during a sign-out isn't signed in", async () => {
  expect(await security.authenticate(PASSWORD)).toBe(true);
  expect(securityRequests.checkAuth()).toBe(true);
  const signOut = security.logout();
  expect(securityRequests.checkAuth()).toBe(false);
  await signOut;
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

it("a vault made while another try is still being undone keeps its keys", async () => {
  useTestComputer();
  const ask = askingPages();
  const keychain = holdDeletions();
  const first = ask(1, "onboarding.setupPassword", PASSWORD);
  await ask(2, "onboarding.getStep");
  await keychain.asked;
  const second = ask(2, "onboarding.setupPassword", PASSWORD);
  await Promise.race([second, platform().clock.sleep(1000)]);
  keychain.answer();
  expect([await first, await second]).toEqual([false, true]);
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

/** One window that shows one page after the other; each asks for itself. */
function askingPages() {
  const requests = new RequestRegistry({ checkWriteAllowed: () => true, blockingGate: () => "" });
  requests.add(securityFeature.requests);
  requests.add(onboarding.requests);
  const window = { ...platform().windows.all()[0] } as AppWindow;
  return (pageNumber: number, operation: string, ...args: unknown[]) => {
    Object.assign(window, { pageNumber });
    return requests.answer(operation, args, window);
  };
}

/** The system asks its user before it deletes a wrapped key, who takes the time that the test gives. */
function holdDeletions() {
  const current = platform();
  const { store } = current.secrets;
  const asked = moment();
  const answered = moment();
  const wrappedKey = EncryptionService.getInstance().generateObscureAccountName("database-key");
  usePlatform({
    ...current,
    secrets: {
      ...current.secrets,
      store: {
        get: (service, account) => store.get(service, account),
        set: (service, account, value) => store.set(service, account, value),
        async delete(service, account) {
          if (account === wrappedKey) {
            asked.comes();
            await answered.hasCome;
          }
          return store.delete(service, account);
        },
      },
    },
  });
  return { asked: asked.hasCome, answer: answered.comes };
}

/** The same of the device when it is asked for its key. */
function holdDevice() {
  const current = platform();
  const { deviceUnlock } = current;
  let prompts = 0;
  const shown = moment();
  const answered = moment();
  usePlatform({
    ...current,
    deviceUnlock: {
      ...deviceUnlock,
      async run(program, line, limitMs) {
        if (line.includes('"decrypt"')) {
          prompts += 1;
          shown.comes();
          await answered.hasCome;
        }
        return deviceUnlock.run(program, line, limitMs);
      },
    },
  });
  return { shown: shown.hasCome, answer: answered.comes, count: () => prompts };
}

function moment() {
  let comes = () => {};
  const hasCome = new Promise<void>((resolve) => {
    comes = resolve;
  });
  return { hasCome, comes };
}
