import { beforeEach, expect, it } from "vitest";
import { type GoogleDouble, startGoogleDouble } from "../../../standins/google/google-double";
import { AppModeService } from "../../notices/app-mode";
import { EmailRepository } from "../../store/email-accounts";
import { BackgroundTaskManager } from "../background-task-manager";
import { ASHA, openVaultWithDrives, ROHAN, type VaultWithDrives } from "../backup/test-drives";
import { EmailSignInService } from "./email-sign-in";

const emails = new EmailRepository();
let vault: VaultWithDrives<GoogleDouble>;

beforeEach(async () => {
  vault = await openVaultWithDrives(startGoogleDouble);
  AppModeService.getInstance().reset();
});

async function signIn(email: string): Promise<void> {
  vault.platform.opened.length = 0;
  const result = EmailSignInService.getInstance().signInForIdentity("gmail");
  await expect.poll(() => vault.platform.opened).toHaveLength(1);
  await vault.google.consent(vault.platform.opened[0] as string, { email });
  expect(await result).toMatchObject({ success: true });
}

it("comes back with the next sign-in with Google, once the vault can be changed", async () => {
  const name = () => emails.getMasterAccountEmail()?.name;
  // From when a statement could still change it.
  vault.database.getDatabase().exec("UPDATE emails SET name = 'Lalita Iyer'");
  const version = vault.database.getCurrentVersion();
  await signIn(ASHA);
  expect(vault.database.getCurrentVersion()).toBe(version);
  await signIn(ROHAN);
  await BackgroundTaskManager.getInstance().ensureAppModeReady();
  expect(name()).toBe("Asha Sharma");
  expect(emails.getEmail(ROHAN)?.name).toBe("Lalita Iyer");
});

it("is known for the owner's under a new address, which often comes with a new name", async () => {
  await BackgroundTaskManager.getInstance().ensureAppModeReady();
  vault.google.changeAddress(ASHA, "asha.rao@example.com", "Asha Rao");
  await signIn("asha.rao@example.com");
  await expect.poll(() => emails.getMasterAccountEmail()?.name).toBe("Asha Rao");
});
