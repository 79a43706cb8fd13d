/**
 * Answers that are too large for a message. The page fetches each from an address of its own on this
 * computer, which takes as long as any download there. Where that fails, the browser is handed the answer
 * over its pipe, which is ten times slower and always works.
 */
import { randomBytes } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { PAGES_ORIGIN } from "../../../common/pages";
import { systemClock } from "../clock";
import type { PageAnswer } from "../platform";
import { LARGE_ANSWERS } from "./messages";

/** The browser quits over a message of 100 MB, and bytes are a third longer as text. */
const LARGEST_PART = 32 * 1024 * 1024;
/** Below this the way over the pipe is as quick. */
const SMALLEST_OFFER = 1024 * 1024;
/** The browser asks at once; a busy computer may take a moment. */
const OFFER_MS = 10_000;

interface LargeAnswer {
  /** Side by side, as joining them would take as long as sending. */
  pieces: readonly Uint8Array[];
  length: number;
  wasOffered: boolean;
}

export class LargeAnswers {
  /** What a page is still fetching. */
  private readonly waiting = new Map<string, LargeAnswer>();

  /** Answers the name under which the page gets it. */
  add(pieces: readonly Uint8Array[]): { ticket: string; length: number } {
    const ticket = randomBytes(16).toString("base64url");
    const length = pieces.reduce((sum, piece) => sum + piece.length, 0);
    this.waiting.set(ticket, { pieces, length, wasOffered: false });
    return { ticket, length };
  }

  /** The page has it, or has given up. */
  remove(ticket: string): void {
    this.waiting.delete(ticket);
  }

  clear(): void {
    this.waiting.clear();
  }

  /** Where the whole answer lies; null when the page has to take it in parts. */
  async offer(url: string): Promise<string | null> {
    const { ticket } = wanted(url);
    const answer = this.waiting.get(ticket);
    if (!answer || answer.wasOffered || answer.length < SMALLEST_OFFER) return null;
    answer.wasOffered = true;
    return offerOnce(answer).catch(() => null);
  }

  part(url: string): PageAnswer {
    const { ticket, start } = wanted(url);
    const answer = this.waiting.get(ticket);
    const body = Buffer.concat(answer?.pieces ?? []).subarray(start, start + LARGEST_PART);
    if (body.length === 0) return { status: 404, body: "" };
    return { status: 200, body, headers: { "Cache-Control": "no-store" } };
  }
}

function wanted(url: string): { ticket: string; start: number } {
  const [ticket = "", start] = url.slice(LARGE_ANSWERS.length).split("/");
  return { ticket, start: Number(start) };
}

/**
 * An address for one request: nobody can guess its path, and its port closes as soon as it was asked for,
 * or when nobody has asked in time.
 */
async function offerOnce({ pieces, length }: LargeAnswer): Promise<string> {
  const path = `/${randomBytes(32).toString("base64url")}`;
  const others = new Set<Socket>();
  const server = createServer((request, response) => {
    if (request.url !== path || !server.listening) return void request.destroy();
    others.delete(request.socket);
    close();
    response.writeHead(200, {
      "Access-Control-Allow-Origin": PAGES_ORIGIN,
      "Cache-Control": "no-store",
      "Content-Length": length,
      Connection: "close",
    });
    for (const piece of pieces) response.write(piece);
    response.end();
  });
  const close = () => {
    stopTimer();
    server.close();
    // Whoever connects and asks for nothing would keep the answer in our memory.
    for (const connection of others) connection.destroy();
  };
  server.on("connection", (connection) => others.add(connection));
  const stopTimer = systemClock.after(OFFER_MS, close);
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(0, "127.0.0.1", resolve);
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
}
