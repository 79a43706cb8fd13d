/*
 * Checks when onboarding may replace a database it finds, and that vaults sharing one system's key
 * storage don't lose each other's keys. Before each test a fresh computer gets a broken database,
 * and the first tests vary the marker and the configuration around it to see whether it survives.
 * The later ones switch to computers of their own and carry the secrets and device unlock of one
 * over to another, which stands for a second folder on the same system. The services are reached
 * through singletons, so the order in which computers are put in use matters.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, it } from "vitest";
import { ConfigService } from "../app/config";
import { PathManager } from "../app/paths";
import { type OsName, usePlatform } from "../platform/platform";
import { freshFolder } from "../platform/test-platform";
import { KeyRingSetupService } from "./key-ring-setup";
import { SecurityService } from "./security-service";
import { useTestComputer } from "./test-computer";
import { keepFinishedVault } from "./unfinished-vault";

/**
 * Ends the session after each attempt, successful or not, so that the next step starts signed out.
 * The result is that of onboarding alone.
 */
const setUp = async () => {
  const isMade = await KeyRingSetupService.getInstance().completeOnboarding("Correct-Horse-9");
  await SecurityService.getInstance().performCleanup();
  return isMade;
};

let database: string;
const readDatabase = () => readFileSync(database, "utf8");

beforeEach(() => {
  useTestComputer({ folder: freshFolder() });
  database = PathManager.getInstance().getDatabasePath();
  writeFileSync(database, "half a database");
});

it("never touches a database that isn't marked as unfinished", async () => {
  // Leaves a trace in the configuration, to show below that a refused setup resets neither the
  // database nor the settings.
  ConfigService.getInstance().markTourCompleted("welcome");
  expect(await setUp()).toBe(false);
  expect(readDatabase()).toBe("half a database");
  expect(ConfigService.getInstance().isTourCompleted("welcome")).toBe(true);
});

it("replaces one whose creation was interrupted", async () => {
  // The marker is an empty file beside the database; its presence alone makes the difference from
  // the test above.
  writeFileSync(`${database}.unfinished`, "");
  expect(await setUp()).toBe(true);
  expect(readDatabase()).not.toBe("half a database");
});

it("leaves a marked one alone once its password was set up", async () => {
  writeFileSync(`${database}.unfinished`, "");
  // The marker can outlive a creation that did finish. The completed password setup then outweighs
  // it: onboarding refuses, and keepFinishedVault removes only the marker.
  ConfigService.getInstance().markPasswordSetupComplete();
  expect(await setUp()).toBe(false);
  keepFinishedVault();
  expect(existsSync(`${database}.unfinished`)).toBe(false);
  expect(readDatabase()).toBe("half a database");
});

// Covers a configuration cut off in the middle, one that is valid JSON but no object, and a
// damaged one set aside under another name. None of them can prove that the password was never set
// up, so the database has to stay.
it.each([
  ["config.json", '{"onboar'],
  ["config.json", "null"],
  ["config.json.bad", '{"onboar'],
])(
  "leaves a marked one alone when %s with %j shows that the configuration was damaged",
  async (file, content) => {
    writeFileSync(`${database}.unfinished`, "");
    writeFileSync(join(PathManager.getInstance().getUserDataPath(), file), content);
    expect(await setUp()).toBe(false);
    expect(readDatabase()).toBe("half a database");
  },
);

it.each<OsName>(["darwin", "win32"])(
  "leaves the keys of a vault alone that an earlier version made, on %s",
  async (osName) => {
    const computer = useTestComputer({ osName });
    expect(await setUp()).toBe(true);
    const config = ConfigService.getInstance().getConfigPath();
    // The first vault's ring has an empty name, so taking the field away makes the configuration
    // look as if names didn't exist yet. The replacement matches the exact spacing of the saved
    // JSON; without a match the text stays as it is and the test no longer covers this case.
    writeFileSync(config, readFileSync(config, "utf8").replace('"keyRing": ""', '"other": ""'));

    // Its folder is moved away, and the system stays the same.
    const { secrets, deviceUnlock } = computer;
    // The later properties win, so the new folder comes with the first computer's keys. The second
    // setup must notice that the nameless ring is taken.
    usePlatform({ ...useTestComputer({ osName }), secrets, deviceUnlock });
    expect(await setUp()).toBe(true);

    useTestComputer({ osName, folder: computer.application.folders.userData });
    expect(await SecurityService.getInstance().authenticate("Correct-Horse-9")).toBe(true);
    await SecurityService.getInstance().logout();
    expect(await SecurityService.getInstance().authenticateWithBiometrics()).toEqual({
      success: true,
    });
    await SecurityService.getInstance().performCleanup();
  },
);

it("a vault unlocks by device though a second one gave the device its key and never learned of it", async () => {
  const osName = "darwin";
  const { secrets, deviceUnlock, application } = useTestComputer({ osName });
  expect(await setUp()).toBe(true);
  // Passes the request on, so the device does get the key, and then reports a timeout instead of
  // the result. The second setup therefore fails, yet must not have overwritten the first vault's
  // key on the way.
  const losesAnswers: typeof deviceUnlock = {
    ...deviceUnlock,
    async run(...request) {
      await deviceUnlock.run(...request);
      return { ended: "at-limit", exitCode: null, output: "", errorOutput: "" };
    },
  };
  usePlatform({ ...useTestComputer({ osName }), secrets, deviceUnlock: losesAnswers });
  expect(await setUp()).toBe(false);

  useTestComputer({ osName, folder: application.folders.userData });
  const security = SecurityService.getInstance();
  expect(await security.authenticate("Correct-Horse-9")).toBe(true);
  await security.logout();
  expect(await security.authenticateWithBiometrics()).toEqual({ success: true });
  await security.performCleanup();
});

it.each<OsName>(["darwin", "win32"])(
  "finds a second vault's keys though its configuration has lost their name, on %s",
  async (osName) => {
    const { secrets, deviceUnlock } = useTestComputer({ osName });
    expect(await setUp()).toBe(true);
    usePlatform({ ...useTestComputer({ osName }), secrets, deviceUnlock });
    expect(await setUp()).toBe(true);

    const security = SecurityService.getInstance();
    // Fetched while the second vault's computer is in use, because restartWith switches to others
    // and has to come back to this folder.
    const path = ConfigService.getInstance().getConfigPath();
    // Replaces the whole security section with what the callback keeps and then reopens the same
    // folder with the same keys. The first call keeps the salt and the password is tried; the
    // second keeps nothing and only the device is. Both need the ring's name from the file beside
    // the database.
    const restartWith = (kept: (security: { salt: string }) => object) => {
      const config = JSON.parse(readFileSync(path, "utf8"));
      writeFileSync(path, JSON.stringify({ ...config, security: kept(config.security) }));
      // Another folder in between, and the configuration is read anew.
      useTestComputer({ osName });
      ConfigService.getInstance();
      const folder = dirname(path);
      usePlatform({ ...useTestComputer({ osName, folder }), secrets, deviceUnlock });
    };
    // As an earlier version of the application saves it.
    restartWith(({ salt }) => ({ salt }));
    expect(await security.authenticate("Correct-Horse-9")).toBe(true);
    await security.performCleanup();
    restartWith(() => ({}));
    expect(await security.authenticateWithBiometrics()).toEqual({ success: true });
    await security.performCleanup();
  },
);
