import { afterEach, expect, it } from "vitest";
import { onboardingRequests } from "../security/onboarding-requests";
import { securityRequests } from "../security/security-requests";
import { SecurityService } from "../security/security-service";
import { useTestComputer } from "../security/test-computer";
import { EncryptionService } from "../store/encryption";

const security = SecurityService.getInstance();
const encryption = EncryptionService.getInstance();

afterEach(() => security.performCleanup());

/** The same letters as one keyboard and another write them. */
const E = { one: "\u00e9", two: "e\u0301" };
const QA = { one: "\u0958", two: "\u0915\u093c" };

it.each([
  ["é in one", `Caf${E.one}-Mumbai-9`, `Caf${E.two}-Mumbai-9`],
  ["é in two", `Caf${E.two}-Mumbai-9`, `Caf${E.one}-Mumbai-9`],
  ["क़ in one", `${QA.one}लम-2031`, `${QA.two}लम-2031`],
  ["क़ in two", `${QA.two}लम-2031`, `${QA.one}लम-2031`],
  ["both in one", `${QA.one}-Caf${E.one}`, `${QA.two}-Caf${E.two}`],
])("a vault set up with %s opens however it is typed", async (_name, atSetUp, later) => {
  useTestComputer();
  expect(await onboardingRequests.setupPassword(atSetUp)).toBe(true);
  await security.performCleanup();
  expect(await securityRequests.verifyPassword(later)).toBe(true);
  await security.performCleanup();
  expect(await securityRequests.verifyPassword(`${later}0`)).toBe(false);
  expect(await securityRequests.verifyPassword(atSetUp)).toBe(true);
});

it("takes a password changed elsewhere however it is typed", async () => {
  useTestComputer();
  expect(await onboardingRequests.setupPassword("Correct-Horse-9")).toBe(true);
  const cloudSalt = encryption.generateSalt();
  const passwordKey = await encryption.derivePasswordKey(`Caf${E.one}-Mumbai-9`, cloudSalt);
  const { bek } = security.getBackupKeys();
  const cloudEbkBase64 = encryption.createEscrowKey(bek as Buffer, passwordKey).toString("base64");
  const change = { password: `Caf${E.two}-Mumbai-9`, cloudSalt, cloudEbkBase64 };
  expect(await security.updatePasswordFromCloud(change)).toEqual({ ok: true });
});

it("refuses what is no text, even the right bytes", async () => {
  useTestComputer();
  const bytes = [...Buffer.from("Correct-Horse-9")] as unknown as string;
  expect(await onboardingRequests.setupPassword(bytes)).toBe(false);
  expect(await onboardingRequests.setupPassword("Correct-Horse-9")).toBe(true);
  await security.performCleanup();
  expect(await securityRequests.verifyPassword(bytes)).toBe(false);
});
