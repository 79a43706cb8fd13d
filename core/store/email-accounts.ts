/**
 * The vault's e-mail addresses: contacts of the family, and among them the Google accounts that keep
 * the backups. One of these is the primary account; the edit lock and the newest data are found there.
 */
import type { ImportSaveResult } from "../../common/records/statements";
import { normalizeEmail, toTitleCase } from "../../common/text";
import { BaseRepository } from "./base-repository";

interface EmailRow {
  id: number;
  email: string;
  name: string | null;
  provider: string;
  provider_connected: 0 | 1;
  is_master_account: 0 | 1;
  backup_enabled: 0 | 1;
  created_at: string;
  updated_at: string;
}

type Flag = "provider_connected" | "is_master_account" | "backup_enabled";

/** A row with both `provider_connected` and `backup_enabled` is a backup drive. */
export type EmailAccountRecord = Omit<EmailRow, Flag> & Record<Flag, boolean>;

/** Texts that occur in the domains of each provider, in the order in which they are tried. */
const PROVIDER_DOMAINS: [provider: string, domains: string[]][] = [
  ["gmail", ["gmail.com"]],
  ["outlook", ["outlook.com", "hotmail.com", "live.com"]],
  ["yahoo", ["yahoo."]],
  ["icloud", ["icloud.com", "me.com"]],
  ["aol", ["aol.com"]],
];

export class EmailRepository extends BaseRepository {
  static getProviderFromEmail(email: string): string {
    const domain = (email.split("@")[1] ?? "").toLowerCase();
    const found = PROVIDER_DOMAINS.find(([, texts]) => texts.some((text) => domain.includes(text)));
    return found?.[0] ?? "unknown";
  }

  isValidEmail(email: string): boolean {
    return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email);
  }

  /** The account of the first sign-in stays the primary one for the life of the vault. */
  createMasterEmail(address: string, name?: string | null, provider?: string): ImportSaveResult {
    const email = normalizeEmail(address);
    const known = this.getEmail(email);
    // The sign-in was cut short after this row was written, and is now repeated.
    if (known?.is_master_account) return upToDate(known);
    if (this.get("SELECT id FROM emails LIMIT 1"))
      throw new Error("Master email already exists. Cannot create multiple master emails.");
    if (!this.isValidEmail(email)) throw new Error("Invalid email format");
    const { changes, lastInsertRowid } = this.run(
      `INSERT INTO emails (email, name, provider, provider_connected, is_master_account, backup_enabled)
       VALUES (?, ?, ?, 1, 1, 1)`,
      [email, titledName(name), provider || EmailRepository.getProviderFromEmail(email)],
    );
    if (!changes) throw new Error(`Failed to create master email: ${email}`);
    return { id: Number(lastInsertRowid), result: { status: "created" } };
  }

  /**
   * Of a known address only the name changes; its connection is the business of the backups. The
   * primary account is called what Google says: a relative's statement may come to its address too.
   */
  createOrUpdateEmail(
    address: string,
    givenName?: string | null,
    givenProvider?: string | null,
    providerConnected = false,
    backupEnabled = false,
  ): ImportSaveResult {
    const email = normalizeEmail(address);
    const name = titledName(givenName);
    const known = this.getEmail(email);
    if (known?.is_master_account && known.name) return upToDate(known);
    if (known) return this.updateName(known, name);
    const isStated = givenProvider?.trim() && givenProvider !== "unknown";
    const provider = isStated ? givenProvider : EmailRepository.getProviderFromEmail(email);
    this.run(
      `INSERT INTO emails (email, name, provider, provider_connected, backup_enabled)
       VALUES (?, ?, ?, ?, ?)`,
      [email, name, provider, Number(providerConnected), Number(backupEnabled)],
    );
    const saved = this.getEmail(email);
    if (!saved) throw new Error(`Failed to save email: ${email}`);
    return { id: saved.id, result: { status: "created" } };
  }

  /** For the name that Google itself gives the account. */
  nameMasterAccount(name: string): void {
    const known = this.getMasterAccountEmail();
    if (known) this.updateName(known, titledName(name));
  }

  getEmail(address: string): EmailAccountRecord | undefined {
    return this.find("email = ?", normalizeEmail(address));
  }

  getEmailById(id: number): EmailAccountRecord | undefined {
    return this.find("id = ?", id);
  }

  getMasterAccountEmail(): EmailAccountRecord | undefined {
    return this.find("is_master_account = ?", 1);
  }

  getAllEmailsWithBackupEnabled(): EmailAccountRecord[] {
    return this.all<EmailRow>(
      "SELECT * FROM emails WHERE backup_enabled = 1 AND provider_connected = 1 ORDER BY id",
    ).map(withFlags);
  }

  listUnlinkedEmailsForProfile(profileId: number): EmailAccountRecord[] {
    return this.all<EmailRow>(
      `SELECT * FROM emails WHERE NOT EXISTS (
         SELECT 1 FROM profile_links
         WHERE entity_table = 'emails' AND entity_id = emails.id AND profile_id = ?)
       ORDER BY email`,
      [profileId],
    ).map(withFlags);
  }

  /** Backup is switched off unless the caller says otherwise; without a provider the known one stays. */
  updateProviderConnection(
    id: number,
    provider: string | null,
    connected = true,
    backupEnabled = false,
  ): void {
    this.run(
      `UPDATE emails SET provider = COALESCE(?, provider), provider_connected = ?,
         backup_enabled = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?`,
      [provider, Number(connected), Number(backupEnabled), id],
    );
  }

  /** Removes a contact's address; one that also keeps backups, or did from the start, stays. */
  deleteById(id: number): void {
    this.run(
      `DELETE FROM emails WHERE id = ?
         AND provider_connected = 0 AND backup_enabled = 0 AND is_master_account = 0`,
      [id],
    );
  }

  private updateName(known: EmailAccountRecord, name: string | null): ImportSaveResult {
    const { id, name: oldValue } = known;
    // A name of blanks tells nothing, and must not take the place of one that does.
    if (!name || name === oldValue) return upToDate(known);
    this.run("UPDATE emails SET name = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?", [name, id]);
    const changes = [{ field: "Name", oldValue, newValue: name }];
    return { id, result: { status: "updated", changes } };
  }

  private find(condition: string, value: string | number): EmailAccountRecord | undefined {
    const row = this.get<EmailRow>(`SELECT * FROM emails WHERE ${condition} LIMIT 1`, [value]);
    return row && withFlags(row);
  }
}

function upToDate({ id }: EmailAccountRecord): ImportSaveResult {
  return { id, result: { status: "upToDate" } };
}

function titledName(name: string | null | undefined): string | null {
  return name ? toTitleCase(name) : null;
}

function withFlags(row: EmailRow): EmailAccountRecord {
  return {
    ...row,
    provider_connected: row.provider_connected === 1,
    is_master_account: row.is_master_account === 1,
    backup_enabled: row.backup_enabled === 1,
  };
}
