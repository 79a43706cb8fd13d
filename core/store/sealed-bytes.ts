/**
 * The one sealed format: nonce, ciphertext, tag. Whole copies of the vault are worked through piece
 * by piece, so that they never lie in memory twice.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import {
  closeSync,
  fstatSync,
  fsyncSync,
  openSync,
  readSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { readStart } from "../app/file-start";
import { goOn } from "../app/thread-program";

const CIPHER = "chacha20-poly1305";
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
const PIECE_BYTES = 1024 * 1024;

/** Tells a blob from every other one: each begins with random bytes of its own. */
export function sealOf(blob: Buffer): string {
  return blob.subarray(0, NONCE_BYTES).toString("hex");
}

export function sealOfFile(path: string): string | null {
  return readStart(path, NONCE_BYTES);
}

/** Answers a byte string that is 28 bytes longer than the plain one. */
export function sealBytes(plain: Uint8Array, key: Uint8Array): Buffer {
  const { nonce, cipher } = startSealing(key);
  const sealed = Buffer.allocUnsafe(NONCE_BYTES + plain.length + TAG_BYTES);
  nonce.copy(sealed);
  for (let start = 0; start < plain.length; start += PIECE_BYTES) {
    cipher.update(plain.subarray(start, start + PIECE_BYTES)).copy(sealed, NONCE_BYTES + start);
  }
  cipher.final();
  cipher.getAuthTag().copy(sealed, NONCE_BYTES + plain.length);
  return sealed;
}

/**
 * Answers the plain bytes in the blob's own memory. Unless every byte is as it was sealed, it throws
 * and leaves nothing there.
 */
export function openInPlace(blob: Buffer, key: Uint8Array): Buffer {
  const tagStart = startOfTag(blob.length);
  const nonce = Buffer.from(blob.subarray(0, NONCE_BYTES));
  try {
    const decipher = startOpening(key, nonce, blob.subarray(tagStart));
    for (let start = NONCE_BYTES; start < tagStart; start += PIECE_BYTES) {
      const piece = decipher.update(blob.subarray(start, Math.min(start + PIECE_BYTES, tagStart)));
      // Only what has been read is written over: the plain bytes begin where the nonce was.
      piece.copy(blob, start - NONCE_BYTES);
      piece.fill(0);
    }
    decipher.final();
    return blob.subarray(0, tagStart - NONCE_BYTES);
  } catch (error) {
    blob.fill(0);
    throw error;
  }
}

/** The file is on the disk for good then; a failure leaves none behind. */
export function sealToFile(path: string, plain: Buffer, key: Uint8Array): void {
  const { nonce, cipher } = startSealing(key);
  const file = openSync(path, "w", 0o644);
  try {
    try {
      writeFileSync(file, nonce);
      for (let start = 0; start < plain.length; start += PIECE_BYTES) {
        goOn();
        writeFileSync(file, cipher.update(plain.subarray(start, start + PIECE_BYTES)));
      }
      cipher.final();
      writeFileSync(file, cipher.getAuthTag());
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}

/** Throws unless this key opens the file, every byte of it. */
export function checkSealedFile(path: string, key: Uint8Array): void {
  const file = openSync(path, "r");
  const read = (start: number, end: number) => {
    const piece = Buffer.alloc(end - start);
    return piece.subarray(0, readSync(file, piece, 0, piece.length, start));
  };
  try {
    const tagStart = startOfTag(fstatSync(file).size);
    const tag = read(tagStart, tagStart + TAG_BYTES);
    const decipher = startOpening(key, read(0, NONCE_BYTES), tag);
    for (let start = NONCE_BYTES; start < tagStart; start += PIECE_BYTES) {
      goOn();
      decipher.update(read(start, Math.min(start + PIECE_BYTES, tagStart))).fill(0);
    }
    decipher.final();
  } finally {
    closeSync(file);
  }
}

const startOfTag = (size: number) => Math.max(size - TAG_BYTES, NONCE_BYTES);

function startSealing(key: Uint8Array) {
  const nonce = randomBytes(NONCE_BYTES);
  return { nonce, cipher: createCipheriv(CIPHER, key, nonce, { authTagLength: TAG_BYTES }) };
}

function startOpening(key: Uint8Array, nonce: Uint8Array, tag: Uint8Array) {
  const decipher = createDecipheriv(CIPHER, key, nonce, { authTagLength: TAG_BYTES });
  decipher.setAuthTag(tag);
  return decipher;
}
