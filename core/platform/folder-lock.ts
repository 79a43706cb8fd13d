/**
 * One running application per data folder. The lock is a lock of the operating system on a small
 * file, so it ends with the process, however that ends; a later start hands its arguments over.
 */
import "./sqlite-addresses";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import {
  closeSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import Database from "better-sqlite3-multiple-ciphers";
import { closeToOthers } from "./private-folder";

/** One that is just starting takes no longer until it hears of a later start. */
const STARTING_MS = 2000;

const ADDRESS_FILE = "running.address";
/** In bytes; some systems take a few more. */
const LONGEST_SOCKET = 100;

/** A later start waits for one that is ending, but no longer than `patienceMs`; then it fails. */
export async function takeFolderLock(
  folder: string,
  commandLine: string[],
  patienceMs: number,
  onLaterStart: (commandLine: string[]) => void,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  closeToOthers(folder);
  const begun = Date.now();
  let isTold = false;
  while (!lockFile(join(folder, "running.lock"))) {
    if (await handOver(folder, JSON.stringify(commandLine))) return false;
    const waitedMs = Date.now() - begun;
    if (waitedMs > patienceMs)
      throw new Error("It's still closing from the last time. Please try again in a minute.");
    if (waitedMs > STARTING_MS && !isTold) {
      isTold = true;
      console.log("Zelvanti is still closing. It opens again as soon as that is done.");
    }
    await new Promise((resume) => setTimeout(resume, 100));
  }
  door = createServer((connection) => {
    let text = "";
    connection.setEncoding("utf8");
    connection.on("data", (part) => {
      text += part;
    });
    connection.on("end", () => {
      const args = parseCommandLine(text);
      if (args) onLaterStart(args);
    });
    connection.on("error", () => {});
  });
  door.on("error", () => {});
  await openDoor(door, folder);
  return true;
}

/** Where later starts hand over their arguments. */
let door: Server | null = null;
/** The folder made for it, if any. */
let doorFolder: string | null = null;

/** This application is ending: a later start waits for the lock and takes its place. */
export function refuseLaterStarts(): void {
  door?.close();
  door = null;
  if (doorFolder) rmSync(doorFolder, { recursive: true, force: true });
  doorFolder = null;
}

/** Holds the lock: a database that nobody refers to is closed by itself. */
const held = new Set<Database.Database>();
process.on("exit", releaseFolderLock);

function lockFile(path: string): boolean {
  // SQLite would only read a file that isn't ours to write, such as one from a start as administrator,
  // and then its lock keeps nobody out. Looked at first: closing the file later would give the lock up.
  closeSync(openSync(path, "a", 0o600));
  const file = new Database(path, { timeout: 0 });
  try {
    file.pragma("locking_mode = EXCLUSIVE");
    file.exec("BEGIN EXCLUSIVE");
    held.add(file);
    return true;
  } catch (error) {
    file.close();
    if ((error as { code?: string }).code === "SQLITE_BUSY") return false;
    throw error;
  }
}

export function releaseFolderLock(): void {
  for (const file of held) file.close();
  held.clear();
}

/** The data folder says where. Without any place a later start finds nobody, waits in vain and says so. */
async function openDoor(server: Server, folder: string): Promise<void> {
  for (const findPlace of process.platform === "win32" ? [newPipe] : [ownSocket, temporarySocket]) {
    try {
      const address = findPlace(folder);
      await once(server.listen(address), "listening");
      server.unref();
      return writeFileSync(join(folder, ADDRESS_FILE), address, { mode: 0o600 });
    } catch {}
  }
}

const newPipe = () => `\\\\.\\pipe\\zelvanti-${randomUUID()}`;

function ownSocket(folder: string): string {
  const path = resolve(folder, "running.socket");
  if (Buffer.byteLength(path) > LONGEST_SOCKET) throw new Error("The system would cut it short");
  // A killed process leaves its own.
  rmSync(path, { force: true });
  return path;
}

/** For a folder with a long name, or on a disk without sockets. Some systems clear it out while we run. */
function temporarySocket(): string {
  doorFolder = mkdtempSync(join(tmpdir(), "zelvanti-"));
  return join(doorFolder, "start");
}

/** False when nobody is there: not yet, or not any more. */
function handOver(folder: string, text: string): Promise<boolean> {
  return new Promise((answer) => {
    const file = join(folder, ADDRESS_FILE);
    const path = existsSync(file) ? readFileSync(file, "utf8") : "";
    if (!path) return answer(false);
    const connection = connect({ path });
    connection.on("connect", () => connection.end(text, () => answer(true)));
    connection.on("error", () => answer(false));
  });
}

function parseCommandLine(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text);
    return Array.isArray(args) && args.every((arg) => typeof arg === "string") ? args : null;
  } catch {
    return null;
  }
}
