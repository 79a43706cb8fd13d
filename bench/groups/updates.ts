/** What it costs to fetch a new version and to check it, against a download that does nothing else. */
import { createHash } from "node:crypto";
import { createWriteStream, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { UpdateClient } from "../../core/platform/updates/update-client";
import { startUpdateFeed } from "../../standins/updates/update-feed";
import { compare, type Measurement } from "../measurement";

/**
 * Measures an update of 200 MB twice over: its time against a plain download that is hashed and
 * written to disk, and the memory it needs on the way. A local feed offers version 2.0.0 to a
 * client that says it is 1.0.0. Both sides write to one temporary folder, which is emptied between
 * uses.
 */
const MEGABYTES = 200;
const LOOK_MS = 5;

export async function measure(): Promise<Measurement[]> {
  const feed = await startUpdateFeed();
  const { url } = feed.offer("2.0.0", { size: MEGABYTES });
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-bench-"));

  const ours = () =>
    new Promise<void>((resolve, reject) => {
      // A new client for each run carries over no state from the last. The installer and the quit
      // request do nothing, so the run ends with the download.
      const client = new UpdateClient({
        ...{ version: "1.0.0", folder, makersKey: feed.makersKey },
        feed: `${feed.url}/releases.json`,
        startInstaller: async () => {},
        requestQuit: () => {},
      });
      // The events settle the promise, as the end of `check` isn't taken as the end of the
      // download. A rejection of `check` itself is passed on too.
      client.onEvent((event) => {
        if (event.type === "downloaded") resolve();
        if (event.type === "error") reject(event.error);
      });
      client.check().catch(reject);
    });

  const bare = async () => {
    const { body } = await fetch(url);
    const hash = createHash("sha256");
    // Hashes each part and hands it on, so the file is never held whole in memory.
    const hashing = async function* (parts: AsyncIterable<Uint8Array>) {
      for await (const part of parts) {
        hash.update(part);
        yield part;
      }
    };
    await pipeline(body as ReadableStream, hashing, createWriteStream(join(folder, "bare")));
    hash.digest("hex");
  };

  const empty = () => {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    mkdirSync(folder);
  };
  const ratio = await compare(ours, bare, empty);
  // The memory run must start from an empty folder as well.
  empty();
  const memory = await peakMemory(ours);
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  await feed.close();
  const size = `a version of ${MEGABYTES} MB`;
  // `<< 20` turns megabytes into bytes: 200 becomes 209,715,200, so the aim of 0.5 allows about
  // 105 million bytes.
  return [
    { name: `fetching and checking ${size} / a bare download with SHA-256`, ratio, aim: 1.2 },
    { name: `memory meanwhile / ${size}`, ratio: memory / (MEGABYTES << 20), aim: 0.5 },
  ];
}

/** Of the data that passes through, the most bytes at any one time. */
async function peakMemory(work: () => Promise<void>): Promise<number> {
  // Counts the bytes of buffers, which hold downloaded data, and not ordinary objects on the heap.
  const now = () => process.memoryUsage().arrayBuffers;
  const before = now();
  let peak = before;
  // Looks every 5 ms, so a shorter peak in between can be missed.
  const look = setInterval(() => {
    peak = Math.max(peak, now());
  }, LOOK_MS);
  await work();
  clearInterval(look);
  return peak - before;
}
