/**
 * People change the address of their Google account. The vault goes on knowing it by the old one, and
 * Google's number for the account tells that it is the same.
 */
import { normalizeEmail } from "../../../common/text";
import { OSKeystoreService } from "../../keys/key-ring-store";
import { DatabaseService } from "../../store/database";
import { EmailRepository } from "../../store/email-accounts";

export interface GoogleAccount {
  email: string;
  /** Google's number for it. */
  id?: string;
}

/** Is it the account that is known here by this address? Without a number only the address tells. */
export async function isAccountOf(address: string, { email, id }: GoogleAccount): Promise<boolean> {
  if (normalizeEmail(address) === normalizeEmail(email)) return true;
  return (
    id !== undefined && id === (await OSKeystoreService.getInstance().getAccountNumber(address))
  );
}

/** The address by which the vault knows the account's drive; the account's own when it is no drive yet. */
export async function addressInVault(account: GoogleAccount): Promise<string> {
  if (!DatabaseService.getInstance().isOpen()) return account.email;
  const drives = new EmailRepository().getAllEmailsWithBackupEnabled().map(({ email }) => email);
  if (drives.includes(normalizeEmail(account.email))) return account.email;
  for (const address of drives) if (await isAccountOf(address, account)) return address;
  return account.email;
}
