/** Fetches from the maker's server: the list as it is now, and packages straight to the disk. */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, statfsSync } from "node:fs";
import { dirname } from "node:path";
import { pipeline } from "node:stream/promises";
import { atMost } from "../answer-length";

const ALWAYS_FRESH = {
  "Cache-Control": "no-store, no-cache, must-revalidate, proxy-revalidate, max-age=0",
  Pragma: "no-cache",
  // Packed on the way, a package would have another length than the server says.
  "Accept-Encoding": "identity",
};
const MOST_REDIRECTS = 5;
/** Where the server doesn't say how long it is. */
const LONGEST_PACKAGE = 1024 ** 3;
/** On a slow line; on a fast one each percent is told. */
const BETWEEN_PROGRESS_MS = 250;

export interface Progress {
  /** 0 as long as the server doesn't say how much there is. */
  percent: number;
  transferred: number;
  total: number;
}

export async function get(
  address: string,
  signal?: AbortSignal,
  redirects = MOST_REDIRECTS,
): Promise<Response> {
  if (!isSafe(address)) throw new Error("New versions are fetched from https addresses only.");
  const response = await ask(address, signal);
  const next = response.headers.get("Location");
  if (response.status >= 300 && response.status < 400 && next && redirects > 0) {
    await response.body?.cancel();
    return get(new URL(next, address).href, signal, redirects - 1);
  }
  if (response.ok) return response;
  await response.body?.cancel();
  throw new Error(`The server of new versions has a problem (${response.status}).`);
}

async function ask(address: string, signal?: AbortSignal): Promise<Response> {
  try {
    return await fetch(address, { headers: ALWAYS_FRESH, redirect: "manual", signal });
  } catch (cause) {
    const sentence =
      "The server of new versions can't be reached. Please check the internet connection.";
    throw new Error(sentence, { cause });
  }
}

/** What comes over plain http could be anybody's, unless it never leaves this computer. */
function isSafe(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  const isHere = ["localhost", "127.0.0.1", "[::1]"].includes(hostname);
  return protocol === "https:" || (protocol === "http:" && isHere);
}

/** Answers the SHA-256 of what it wrote. Never holds more than a piece of it in memory. */
export async function download(
  url: string,
  path: string,
  signal: AbortSignal,
  tell: (progress: Progress) => void,
): Promise<string> {
  const response = await get(url, signal);
  const total = Number(response.headers.get("Content-Length"));
  if (!hasRoom(path, total)) {
    await response.body?.cancel();
    throw Object.assign(new Error("There is no room for a new version."), { code: "ENOSPC" });
  }
  const hash = createHash("sha256");
  let transferred = 0;
  let told = { percent: 0, at: Number.NEGATIVE_INFINITY };

  async function* parts() {
    try {
      for await (const part of atMost(total || LONGEST_PACKAGE, response.body)) {
        hash.update(part);
        transferred += part.length;
        const percent = total > 0 ? (transferred / total) * 100 : 0;
        const now = performance.now();
        if (percent - told.percent >= 1 || now - told.at >= BETWEEN_PROGRESS_MS) {
          told = { percent, at: now };
          tell({ percent, transferred, total });
        }
        yield part;
      }
    } catch (cause) {
      throw new Error("The download of the new version broke off.", { cause });
    }
  }

  await pipeline(parts, createWriteStream(path, { mode: 0o600 }), { signal });
  return hash.digest("hex");
}

/** Also for as much again: the vault is on the same disk, and goes on being saved. */
function hasRoom(path: string, bytes: number): boolean {
  const { bavail, bsize } = statfsSync(dirname(path));
  return bavail * bsize >= 2 * bytes;
}

/** Null when there is no such file. */
export async function sha256Of(path: string): Promise<string | null> {
  const hash = createHash("sha256");
  try {
    await pipeline(createReadStream(path, { highWaterMark: 1 << 20 }), hash);
    return hash.digest("hex");
  } catch {
    return null;
  }
}
