/**
 * One running application per data folder. The lock is a lock of the operating system on a small
 * file, so it ends with the process, however that ends; a later start hands its arguments over.
 */
import "./sqlite-addresses";
import { createHash } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import Database from "better-sqlite3-multiple-ciphers";

/** One that is just starting takes no longer until it hears of a later start. */
const STARTING_MS = 2000;

/** A later start waits for one that is ending, but no longer than `patienceMs`; then it fails. */
export async function takeFolderLock(
  folder: string,
  commandLine: string[],
  patienceMs: number,
  onLaterStart: (commandLine: string[]) => void,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const meetingPoint = meetingPointOf(folder);
  const begun = Date.now();
  let isTold = false;
  while (!lockFile(join(folder, "running.lock"))) {
    if (await sendTo(meetingPoint, JSON.stringify(commandLine))) return false;
    const waitedMs = Date.now() - begun;
    if (waitedMs > patienceMs)
      throw new Error("It's still closing from the last time. Please try again in a minute.");
    if (waitedMs > STARTING_MS && !isTold) {
      isTold = true;
      console.log("Zelvanti is still closing. It opens again as soon as that is done.");
    }
    await new Promise((resume) => setTimeout(resume, 100));
  }
  // Whoever holds the lock owns the meeting point; one left behind by a killed process goes.
  if (process.platform !== "win32") rmSync(meetingPoint, { force: true });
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
  door.on("error", () => {}); // Without a meeting point later starts just end.
  door.listen(meetingPoint).unref();
  return true;
}

/** Where later starts hand over their arguments. */
let door: Server | null = null;

/** This application is ending: a later start waits for the lock and takes its place. */
export function refuseLaterStarts(): void {
  door?.close();
  door = null;
}

/** Holds the lock: a database that nobody refers to is closed by itself. */
const held = new Set<Database.Database>();
process.on("exit", releaseFolderLock);

function lockFile(path: string): boolean {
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

/** A short address that follows from the folder; long folder names don't fit into one. */
function meetingPointOf(folder: string): string {
  const name = createHash("sha256").update(resolve(folder)).digest("hex").slice(0, 24);
  return process.platform === "win32"
    ? `\\\\.\\pipe\\zelvanti-${name}`
    : join(tmpdir(), `zelvanti-${name}.sock`);
}

function sendTo(meetingPoint: string, text: string): Promise<boolean> {
  return new Promise((answer) => {
    const connection = connect(meetingPoint);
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
