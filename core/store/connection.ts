/**
 * How the vault's files are opened: cipher, key, journal and what keeps a commit safe. The live
 * database, its copies and its images all go through here.
 */
import "../platform/sqlite-addresses";
import Database from "better-sqlite3-multiple-ciphers";
import { deleteFile } from "../platform/rename.mjs";

export type Connection = Database.Database;

export interface EncryptionOptions {
  readonly?: boolean;
}

/** Marks a key that is taken as it is, in place of one being derived from it. */
const RAW_KEY = Buffer.from("raw:");

/** What the database engine keeps beside a file while it is in use, or after a crash. */
export const COMPANIONS = ["-wal", "-shm", "-journal"];

export function openFile(
  path: string,
  { readonly = false, mustExist }: { readonly?: boolean; mustExist: boolean },
): Connection {
  return new Database(path, { readonly, fileMustExist: mustExist });
}

/** The most that the open vault takes of the memory; a small one takes as much as it is large. */
const CACHE_KB = 64 * 1024;

/** Opens a plain image in memory. */
export function openImage(image: Buffer): Connection {
  const connection = new Database(image);
  keepOffDisk(connection);
  return connection;
}

/** What the engine sets aside while it sorts would lie in temporary files, in the clear. */
function keepOffDisk(connection: Connection): void {
  connection.pragma("temp_store = MEMORY");
}

/** A wrong key shows only when the first page is read: here, or at the first query when read-only. */
export function configureEncryption(
  connection: Connection,
  key: Uint8Array,
  { readonly = false }: EncryptionOptions = {},
): void {
  connection.pragma("cipher = 'chacha20'");
  connection.pragma("legacy = 0");
  applyKey(connection, key);
  connection.pragma("foreign_keys = ON");
  keepOffDisk(connection);
  if (readonly) return;
  // A large vault fits as well: what is read again needn't be deciphered again.
  connection.pragma(`cache_size = -${CACHE_KB}`);
  connection.pragma("journal_mode = WAL");
  // Every commit reaches the disk before it is reported: a power cut takes nothing back.
  connection.pragma("synchronous = FULL");
  // On macOS a flush ends in the drive's own memory unless it is told to go further.
  connection.pragma("fullfsync = ON");
}

/** As bytes: a statement's text would stay in memory long after the database was closed. */
function applyKey(connection: Connection, key: Uint8Array): void {
  const raw = Buffer.alloc(RAW_KEY.length + key.length);
  raw.set(RAW_KEY);
  raw.set(key, RAW_KEY.length);
  try {
    connection.key(raw);
  } finally {
    raw.fill(0);
  }
}

/** The form in which the cipher takes 32 raw bytes instead of deriving a key from a text. */
export function keyLiteral(key: Uint8Array): string {
  return `x'${Buffer.from(key).toString("hex")}'`;
}

export function textLiteral(text: string): string {
  return `'${text.replaceAll("'", "''")}'`;
}

export function withCompanions(path: string): string[] {
  return [path, ...COMPANIONS.map((suffix) => path + suffix)];
}

/** Tries every file; answers the failures. */
export function deleteDatabaseFiles(path: string): { filePath: string; error: unknown }[] {
  const failures: { filePath: string; error: unknown }[] = [];
  for (const filePath of withCompanions(path)) {
    try {
      deleteFile(filePath);
    } catch (error) {
      failures.push({ filePath, error });
    }
  }
  return failures;
}
