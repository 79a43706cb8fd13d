/**
 * Keeps key material short-lived: `SafeMemory` holds a key sealed between uses, and
 * `SecureWipeService` overwrites the clear copies as soon as their owner is done with them.
 */
import { randomFillSync } from "node:crypto";
import { logger } from "../app/log";
import { platform } from "../platform/platform";

export class SecureWipeService {
  private static instance: SecureWipeService | null = null;

  static getInstance(): SecureWipeService {
    SecureWipeService.instance ??= new SecureWipeService();
    return SecureWipeService.instance;
  }

  wipe(buffer: Uint8Array | null | undefined): void {
    if (!buffer?.length) return;
    randomFillSync(buffer);
    buffer.fill(0);
  }

  wipeMultiple(...buffers: (Uint8Array | null | undefined)[]): void {
    for (const buffer of buffers) this.wipe(buffer);
  }

  /** Texts can't be overwritten; the call marks the place where the password was last needed. */
  wipePassword(_password: string): void {
    logger.debug("Password reference cleared (string immutability prevents full wipe)");
  }

  wipeOAuthTokens(tokens: object | null | undefined): void {
    for (const [name, value] of Object.entries(tokens ?? {})) {
      if (typeof value === "string") (tokens as Record<string, unknown>)[name] = "";
    }
  }
}

/** Holds up to `size` bytes that are in the clear only in the copies it hands out. */
export class SafeMemory {
  private sealed: Buffer | null = null;
  private disposed = false;

  constructor(readonly size: number) {
    if (!(size > 0)) throw new Error("SafeMemory size must be positive");
    if (!platform().secrets.canSeal()) {
      throw new Error(
        "OS encryption not available - ensure your system has a keychain/credential store configured",
      );
    }
    logger.debug(`🔒 SafeMemory allocated: ${size} bytes (encrypted storage)`);
  }

  /** Keeps a sealed copy; the caller wipes its own buffer. */
  write(value: Uint8Array): void {
    if (this.disposed) throw new Error("Cannot write to disposed SafeMemory");
    if (value.length > this.size) throw new Error("Data exceeds allocated size");
    this.sealed = platform().secrets.seal(value);
  }

  /** A fresh copy, which the caller wipes after use. */
  getBuffer(): Buffer {
    if (!this.sealed) throw new Error("SafeMemory already disposed");
    return platform().secrets.open(this.sealed);
  }

  dispose(): void {
    if (this.disposed) return;
    SecureWipeService.getInstance().wipe(this.sealed);
    this.sealed = null;
    this.disposed = true;
    logger.debug(`🔒 SafeMemory disposed: ${this.size} bytes`);
  }

  [Symbol.dispose](): void {
    this.dispose();
  }
}

/** A holder of just this value; the caller wipes its own buffer. */
export function holderOf(value: Uint8Array): SafeMemory {
  const holder = new SafeMemory(value.length);
  try {
    holder.write(value);
  } catch (error) {
    holder.dispose();
    throw error;
  }
  return holder;
}
