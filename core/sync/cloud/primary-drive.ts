/** Opens the Drive of the vault's primary account for one piece of work, and closes it whatever happens. */
import { logger } from "../../app/log";
import { EmailRepository } from "../../store/email-accounts";
import { StorageProviderFactory } from "../google/storage-providers";
import type { OpenDrive } from "./cloud-vault";

export interface DriveAccount {
  email: string;
  provider: string;
}

/** Needs the database open; `caller` begins the sentence when the account is missing. */
export function primaryAccount(caller: string): DriveAccount & { emailId: number } {
  const row = new EmailRepository().getMasterAccountEmail();
  const email = row?.email?.trim();
  if (!row || !email) throw new Error(`${caller}: no master account email`);
  const provider = row.provider?.trim();
  if (!provider) throw new Error(`${caller}: master account has no provider`);
  return { email, provider, emailId: row.id };
}

export async function openDrive({ email, provider }: DriveAccount): Promise<OpenDrive> {
  const storage = StorageProviderFactory.getStorageService(provider);
  return { storage, email, clients: await storage.createOAuthClientForEmail(email) };
}

export function closeDrive(drive: OpenDrive): void {
  try {
    drive.clients.cleanup();
  } catch (error) {
    logger.error(`Failed to close the Drive connection of ${drive.email}`, error);
  }
}

export async function withDrive<Answer>(
  account: DriveAccount,
  work: (drive: OpenDrive) => Promise<Answer>,
): Promise<Answer> {
  const drive = await openDrive(account);
  try {
    return await work(drive);
  } finally {
    closeDrive(drive);
  }
}
