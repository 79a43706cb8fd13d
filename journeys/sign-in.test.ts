/**
 * The whole life of a lock, on each system: a new vault, the Google account, every way in and out, a
 * power cut. Afterwards nothing that opens the vault may lie anywhere in the clear.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { CREDENTIAL_SERVICE, CredentialFile } from "../core/platform/credential-store";
import { EncryptionService } from "../core/store/encryption";
import { troubleDeviceUnlock } from "../standins/device-unlock/controls";
import { launch, type RunningApp } from "./app";
import { findFiles } from "./find-files";

const PASSWORD = "Mango-Lassi-2031";

let app: RunningApp;
afterEach(() => app?.close());

const button = (name: string | RegExp) => app.page.getByRole("button", { name });
const netWorth = () => app.page.getByRole("heading", { name: "Net Worth" });

test.each(["darwin", "win32"] as const)("a vault on %s", async (osName) => {
  app = await launch({ osName });
  await createVault();

  expect(await app.quit()).toBe(0);
  await app.restart();
  await unlockWith(PASSWORD.toLowerCase());
  await app.page.getByText("Incorrect master password").waitFor();
  expect(await app.call("security.checkAuth")).toBe(false);
  await unlockWith(PASSWORD);
  await netWorth().waitFor();

  await app.signOut();
  troubleDeviceUnlock(app.dataFolder, { decrypt: { kind: "dismissed" } });
  expect(await app.call("security.authenticateWithBiometrics")).toEqual({
    success: false,
    cancelled: true,
  });
  troubleDeviceUnlock(app.dataFolder, {});
  await button("Sign in with your device").click();
  await netWorth().waitFor();

  await app.signOut();
  expect(await app.call("security.checkAuth")).toBe(false);
  await unlockWith(PASSWORD);
  await netWorth().waitFor();
  await app.kill();
  const secrets = await readSecrets();
  expect(placesWith(secrets)).toEqual([]);

  await app.restart();
  await unlockWith(PASSWORD);
  await netWorth().waitFor();
  expect(await app.quit()).toBe(0);
  expect(placesWith(secrets)).toEqual([]);
  // The search finds what does lie there.
  expect(placesWith([readSalt()])).toContain("config.json");
  expect(placesWith(["zelvanti.local"]).join()).toContain("browser");
  expect(placesWith(["Authentication successful"])).toContain("what the core printed");
});

test("the right password opens a vault that nobody watched past the time limit", async () => {
  app = await launch();
  await createVault();
  const address = app.page.url();
  await app.call("security.setTimeout", 5);
  // A page without our scripts signs nobody out, as if the window were closed.
  await app.page.goto(new URL("/first-paint.js", address).href);
  await app.page.waitForTimeout(5500);
  await app.page.goto(address);
  await unlockWith(PASSWORD.toLowerCase());
  await app.page.getByText("Incorrect master password").waitFor();
  await app.call("security.setTimeout", 600);
  await unlockWith(PASSWORD);
  await netWorth().waitFor();
  expect(app.output).not.toContain("Database already initialized");
});

/** By the pages, so that the browser sees the password typed. */
async function createVault(): Promise<void> {
  await button("Get Started").click();
  await button(/^I'm new to Zelvanti/).click();
  await app.page.getByLabel(/^Master Password/).fill(PASSWORD);
  await app.page.getByLabel(/^Confirm Master Password/).fill(PASSWORD);
  await app.page.keyboard.press("Enter");
  await button("Sign in with Google").click();
  await app.consent({ email: "asha@example.com" });
  await button("Go to Zelvanti").click();
  await netWorth().waitFor();
  await button(/^Synced to Drive/).waitFor();
}

async function unlockWith(password: string): Promise<void> {
  await app.page.getByLabel("Master Password").fill(password);
  await app.page.keyboard.press("Enter");
}

// --- what must lie nowhere -----------------------------------------------------------------------

/** The password, the keys in every form in which a careless line would write them, Google's tokens. */
async function readSecrets(): Promise<string[]> {
  const encryption = EncryptionService.getInstance();
  const credentials = new CredentialFile(join(app.dataFolder, "credentials.json"));
  const passwordKey = await encryption.derivePasswordKey(PASSWORD, readSalt());
  const keys = [passwordKey];
  for (const name of ["database-key", "oauth-key", "backup-key"]) {
    const account = encryption.generateObscureAccountName(name);
    const wrapped = (await credentials.get(CREDENTIAL_SERVICE, account)) ?? "";
    keys.push(encryption.decryptEscrowKey(Buffer.from(wrapped, "base64"), passwordKey));
  }
  const written = keys.flatMap((key) => [key.toString("hex"), key.toString("base64")]);
  const raw = keys.map((key) => key.toString("latin1"));
  return [PASSWORD, ...written, ...raw, ...app.world.google.secrets()];
}

function readSalt(): string {
  return JSON.parse(readFileSync(join(app.dataFolder, "config.json"), "utf8")).security.salt;
}

function placesWith(texts: string[]): string[] {
  // Browsers keep many texts with two bytes to a letter.
  const needles = texts.flatMap((text) => [
    Buffer.from(text, "latin1"),
    Buffer.from(text, "utf16le"),
  ]);
  const holdsAny = (content: Buffer) => needles.some((needle) => content.includes(needle));
  const places = findFiles(app.dataFolder, holdsAny).map((path) =>
    path.slice(app.dataFolder.length + 1),
  );
  return holdsAny(Buffer.from(app.output)) ? [...places, "what the core printed"] : places;
}
