import { existsSync, mkdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from "node:fs";
import { beforeEach, expect, test } from "vitest";
import { ManualClock } from "../platform/clock";
import { useTestPlatform } from "../platform/test-platform";
import { ConfigService } from "./config";

const SALT = "5a".repeat(32);
let clock: ManualClock;
let config: ConfigService;
let path: string;

beforeEach(() => {
  clock = new ManualClock();
  useTestPlatform({ clock });
  config = ConfigService.getInstance();
  path = config.getConfigPath();
});

const stored = () => JSON.parse(readFileSync(path, "utf8"));

test("starts with the defaults and writes nothing until something changes", () => {
  expect(config.getOnboardingStep()).toBe("password");
  expect(config.isOnboardingComplete()).toBe(false);
  expect(config.getBetaChannel()).toBe(false);
  expect(config.needsPostUpdateMetadataSync()).toBe(false);
  expect(config.getSalt()).toBeNull();
  expect(existsSync(path)).toBe(false);
});

test("walks through the first set-up and remembers it", () => {
  config.setOnboardingPath("new");
  config.markPasswordSetupComplete();
  expect(config.getOnboardingStep()).toBe("email");
  config.markEmailSignInComplete();
  expect(config.getOnboardingStep()).toBe("done");
  expect(config.isOnboardingComplete()).toBe(false);
  config.markOnboardingComplete();
  config.setSalt(SALT);
  config.setMetadataSyncCompleted(false);

  const time = "2025-01-02T03:04:05.678Z";
  expect(Object.entries(stored())).toEqual([
    [
      "onboarding",
      { passwordSetup: true, emailSignIn: true, completed: true, completedAt: time, path: "new" },
    ],
    ["security", { salt: SALT }],
    ["update", { betaChannel: false, metadataSyncCompleted: false }],
    ["tours", { completed: {} }],
    ["version", "1.0.0"],
    ["createdAt", time],
    ["updatedAt", time],
  ]);
  const next = new ConfigService();
  expect(next.getSalt()).toBe(SALT);
  expect(next.isOnboardingComplete()).toBe(true);
  expect(next.needsPostUpdateMetadataSync()).toBe(true);
});

test("a reset forgets everything", async () => {
  config.setSalt(SALT);
  config.markTourCompleted("welcome");
  await clock.advance(1000);
  config.resetOnboarding();
  expect(config.getSalt()).toBeNull();
  expect(config.isTourCompleted("welcome")).toBe(false);
  expect(stored().createdAt).toBe("2025-01-02T03:04:06.678Z");
});

test("a tour counts once it was finished, whatever its name", () => {
  for (const name of ["welcome", "constructor", "__proto__"]) {
    expect(config.isTourCompleted(name)).toBe(false);
    config.markTourCompleted(name);
    expect(new ConfigService().isTourCompleted(name)).toBe(true);
  }
});

test("takes what a file holds and drops what it doesn't know", () => {
  writeFileSync(
    path,
    JSON.stringify({
      onboarding: { path: "sideways", completedAt: null },
      update: { betaChannel: null },
      security: { salt: SALT },
      extra: 1,
    }),
  );
  expect(config.getOnboardingPath()).toBeNull();
  expect(config.getBetaChannel()).toBe(false);
  config.markPasswordSetupComplete();
  expect(stored()).toMatchObject({
    onboarding: { path: "sideways", completedAt: null, passwordSetup: true },
    security: { salt: SALT },
  });
  expect(stored()).not.toHaveProperty("extra");
});

test.each(["", `{"security":{"salt":"${SALT}"`, "null", "[]"])(
  "keeps a copy of a file that makes no sense before replacing it: %s",
  (text) => {
    writeFileSync(path, text);
    expect(config.getOnboardingStep()).toBe("password");
    expect(readFileSync(path, "utf8")).toBe(text);
    config.markPasswordSetupComplete();
    config.markEmailSignInComplete();
    expect(stored().onboarding.passwordSetup).toBe(true);
    expect(readFileSync(`${path}.bad`, "utf8")).toBe(text);
  },
);

test("keeps every file that made no sense, not only the last", () => {
  const broken = [`{"security":{"salt":"${SALT}"`, "{}}", "["];
  for (const text of broken) {
    writeFileSync(path, text);
    new ConfigService().setBetaChannel(true);
  }
  const copies = ["bad", "bad-2", "bad-3"].map((name) => readFileSync(`${path}.${name}`, "utf8"));
  expect(copies).toEqual(broken);
});

test("never replaces a file that can't be read, and finds it again later", () => {
  config.setSalt(SALT);
  renameSync(path, `${path}.away`);
  mkdirSync(path);
  const started = new ConfigService();
  expect(started.getSalt()).toBeNull();
  expect(() => started.markPasswordSetupComplete()).toThrow();

  rmdirSync(path);
  renameSync(`${path}.away`, path);
  started.markPasswordSetupComplete();
  expect(stored()).toMatchObject({ security: { salt: SALT }, onboarding: { passwordSetup: true } });
});

test("a change that couldn't be saved is written by the next save", () => {
  config.setBetaChannel(true);
  mkdirSync(`${path}.tmp`);
  expect(() => config.setSalt(SALT)).toThrow(/Failed to write file atomically/);
  rmdirSync(`${path}.tmp`);
  config.setPreviousAppVersion("1.0.0");
  expect(stored().security.salt).toBe(SALT);
});
