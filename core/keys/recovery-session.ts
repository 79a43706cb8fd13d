/**
 * What the reset of a forgotten master password works with, from the device check to its clean-up: the
 * vault's keys in place of a signed-in session's, what has been proven so far, and the new password's
 * keys until they are in force. Only the memory has it.
 */
import type { BackupSyncResult } from "../../common/records/backup";
import type { ResetStepResult, SyncLockAttempt } from "../../common/records/security";
import type { EmailAccountRecord } from "../store/email-accounts";
import { holderOf, type SafeMemory, SecureWipeService } from "./secure-memory";

export interface VaultKeys {
  dek: Buffer;
  oek: Buffer;
  bek: Buffer;
}

/** Fresh copies of the keys of a master-password reset; whoever gets them wipes them. */
export interface RecoveryKeys {
  dek: Buffer | null;
  bek: Buffer | null;
  ebk: Buffer | null;
  /** The salt of the new master password. */
  newSalt: string | null;
}

export class RecoverySession {
  /** The vault's primary account, once the device check has read it. */
  homeAccount: Pick<EmailAccountRecord, "email" | "provider"> | null = null;
  /** Whether Google still takes the tokens that are stored for it. */
  hasDriveAccess: Promise<boolean> | null = null;
  /** Google has vouched for the person as its owner. */
  isOwnerProven = false;
  /** This computer has the edit lock, and the vault is open and up to date. */
  isLockHeld = false;
  /** The lock in Drive may name this computer, also when it can't be read just now: it is to be given back. */
  mayHaveLock = false;
  lockAttempt: Promise<SyncLockAttempt> | null = null;
  newPassword: NewPassword | null = null;
  /** The clean-up has begun: whatever still runs may change nothing any more. */
  isOver = false;

  private readonly keys: Record<keyof VaultKeys, SafeMemory>;
  private finishing: Promise<unknown> = Promise.resolve();

  /** The caller wipes its keys. */
  constructor(
    { dek, oek, bek }: VaultKeys,
    /** As the forgotten password wraps it, in base64. */
    readonly wrappedBackupKey: string,
  ) {
    this.keys = { dek: holderOf(dek), oek: holderOf(oek), bek: holderOf(bek) };
  }

  /** Fresh copies, which the caller wipes. */
  getKeys(): VaultKeys {
    const { dek, oek, bek } = this.keys;
    return { dek: dek.getBuffer(), oek: oek.getBuffer(), bek: bek.getBuffer() };
  }

  getOAuthKey(): Buffer {
    return this.keys.oek.getBuffer();
  }

  /** The clean-up waits for this work. */
  finish<Answer>(work: Promise<Answer>): Promise<Answer> {
    this.finishing = Promise.allSettled([this.finishing, work]);
    return work;
  }

  async finished(): Promise<void> {
    await this.finishing;
  }

  end(): void {
    this.isOver = true;
  }

  dropNewPassword(): void {
    this.newPassword?.dispose();
    this.newPassword = null;
  }

  dispose(): void {
    this.end();
    this.dropNewPassword();
    for (const key of Object.values(this.keys)) key.dispose();
  }
}

/** The vault's keys as the new password wraps them, on their way to the drives and to this computer. */
export class NewPassword {
  /** Of the last upload, one result per drive. */
  upload: Promise<BackupSyncResult[]> = Promise.resolve([]);
  uploadCount = 0;
  commit: Promise<ResetStepResult> | null = null;
  /** It is in force on this computer. */
  isCommitted = false;

  private readonly holders: Record<"dek" | "oek" | "bek" | "passwordKey", SafeMemory>;

  /** The caller wipes its keys. */
  constructor(
    readonly salt: string,
    passwordKey: Buffer,
    wrapped: VaultKeys,
  ) {
    this.holders = {
      dek: holderOf(wrapped.dek),
      oek: holderOf(wrapped.oek),
      bek: holderOf(wrapped.bek),
      passwordKey: holderOf(passwordKey),
    };
  }

  getKeyRing(): Record<keyof VaultKeys | "salt", string> {
    const text = (name: keyof VaultKeys) => this.holders[name].getBuffer().toString("base64");
    return { dek: text("dek"), oek: text("oek"), bek: text("bek"), salt: this.salt };
  }

  getWrappedBackupKey(): Buffer {
    return this.holders.bek.getBuffer();
  }

  /** A fresh copy, which the caller wipes. */
  getPasswordKey(): Buffer {
    return this.holders.passwordKey.getBuffer();
  }

  dispose(): void {
    for (const holder of Object.values(this.holders)) holder.dispose();
  }
}

let current: RecoverySession | null = null;

/** Null unless somebody is resetting the password, or went away in the middle of it. */
export function getRecoverySession(): RecoverySession | null {
  return current;
}

export function startRecoverySession(keys: VaultKeys, wrappedBackupKey: string): void {
  clearRecoverySession();
  current = new RecoverySession(keys, wrappedBackupKey);
}

export function clearRecoverySession(): void {
  current?.dispose();
  current = null;
}

/** A fresh copy, which the caller wipes. */
export function getOAuthKeyFromRecoverySession(): Buffer | null {
  return current?.getOAuthKey() ?? null;
}

/** What the backups to all drives are made with. */
export function getRecoverySessionKeys(): RecoveryKeys | null {
  if (!current) return null;
  const { dek, oek, bek } = current.getKeys();
  SecureWipeService.getInstance().wipe(oek);
  const { newPassword } = current;
  return {
    dek,
    bek,
    ebk: newPassword?.getWrappedBackupKey() ?? null,
    newSalt: newPassword?.salt ?? null,
  };
}
