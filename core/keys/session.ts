/**
 * The signed-in session: that there is one, when the user was last active, and the four keys that
 * the signed-in core works with. It lives in memory only and never ends a session by itself.
 */
import { logger } from "../app/log";
import { platform } from "../platform/platform";
import { holderOf, type SafeMemory } from "./secure-memory";

const SHORTEST_TIMEOUT = 5;
const LONGEST_TIMEOUT = 3600;

/** Fresh copies of the backup key and of its wrapped form; null for one that isn't held. */
export interface SessionBackupKeys {
  bek: Buffer | null;
  ebk: Buffer | null;
}

export class SessionManager {
  private static instance: SessionManager | null = null;

  private currentSessionToken: string | null = null;
  private lastActivityTime = 0;
  private sessionTimeoutSeconds = 600;
  private sessionDatabaseKey: SafeMemory | null = null;
  private sessionOAuthKey: SafeMemory | null = null;
  private sessionBackupEncryptionKey: SafeMemory | null = null;
  private sessionEncryptedBackupKey: SafeMemory | null = null;

  static getInstance(): SessionManager {
    SessionManager.instance ??= new SessionManager();
    return SessionManager.instance;
  }

  /** Answers a token that only marks that there is a session; nothing compares or stores it. */
  createSession(): string {
    const now = platform().clock.now();
    const token = Math.random().toString(36).slice(2) + now.toString(36);
    this.currentSessionToken = token;
    this.lastActivityTime = now;
    return token;
  }

  getCurrentSessionToken(): string | null {
    return this.currentSessionToken;
  }

  updateLastActivity(): void {
    this.lastActivityTime = platform().clock.now();
  }

  /** With `graceSeconds`, whether even so much more time has passed. */
  checkSessionTimeout(graceSeconds = 0): boolean {
    if (!this.currentSessionToken || this.lastActivityTime === 0) return false;
    const now = platform().clock.now();
    // A clock that was set back must not keep an idle vault open for that much longer.
    this.lastActivityTime = Math.min(this.lastActivityTime, now);
    return (now - this.lastActivityTime) / 1000 >= this.sessionTimeoutSeconds + graceSeconds;
  }

  isSessionActive(): boolean {
    return this.currentSessionToken !== null && !this.checkSessionTimeout();
  }

  getSessionTimeout(): number {
    return this.sessionTimeoutSeconds;
  }

  /** Holds until the core stops, also across sign-outs. */
  setSessionTimeout(seconds: number): void {
    const isAllowed =
      Number.isFinite(seconds) && seconds >= SHORTEST_TIMEOUT && seconds <= LONGEST_TIMEOUT;
    if (!isAllowed) {
      throw new Error(`Timeout must be between ${SHORTEST_TIMEOUT} and ${LONGEST_TIMEOUT} seconds`);
    }
    this.sessionTimeoutSeconds = seconds;
  }

  clearSession(reason?: string): void {
    if (reason) logger.debug(reason);
    this.currentSessionToken = null;
    this.lastActivityTime = 0;
    this.clearDatabaseKey();
    this.clearOAuthKey();
    this.clearBackupKeys();
  }

  // --- keys --------------------------------------------------------------------------------------

  setDatabaseKey(key: Uint8Array): void {
    this.clearDatabaseKey();
    this.sessionDatabaseKey = holderOf(key);
  }

  getDatabaseKey(): Buffer | null {
    return this.sessionDatabaseKey?.getBuffer() ?? null;
  }

  clearDatabaseKey(): void {
    this.sessionDatabaseKey?.dispose();
    this.sessionDatabaseKey = null;
  }

  setOAuthKey(key: Uint8Array): void {
    this.clearOAuthKey();
    this.sessionOAuthKey = holderOf(key);
  }

  getOAuthKey(): Buffer | null {
    return this.sessionOAuthKey?.getBuffer() ?? null;
  }

  clearOAuthKey(): void {
    this.sessionOAuthKey?.dispose();
    this.sessionOAuthKey = null;
  }

  setBackupKeys(bek: Uint8Array, ebk: Uint8Array): void {
    this.clearBackupKeys();
    this.sessionBackupEncryptionKey = holderOf(bek);
    this.sessionEncryptedBackupKey = holderOf(ebk);
  }

  getBackupKeys(): SessionBackupKeys {
    return {
      bek: this.sessionBackupEncryptionKey?.getBuffer() ?? null,
      ebk: this.sessionEncryptedBackupKey?.getBuffer() ?? null,
    };
  }

  clearBackupKeys(): void {
    this.sessionBackupEncryptionKey?.dispose();
    this.sessionEncryptedBackupKey?.dispose();
    this.sessionBackupEncryptionKey = null;
    this.sessionEncryptedBackupKey = null;
  }
}
