/**
 * One HTTP request to Google. A transfer may take as long as it needs; it fails when nothing has
 * moved in either direction for a while.
 */
import type { IncomingMessage } from "node:http";
import * as http from "node:http";
import * as https from "node:https";
import { setting } from "../../platform/settings";

/** Google's addresses; a stand-in serves all of them under its own. */
const ADDRESSES = {
  signInPage: "https://accounts.google.com/o/oauth2/v2/auth",
  tokens: "https://oauth2.googleapis.com/token",
  userInfo: "https://www.googleapis.com/oauth2/v2/userinfo",
  drive: "https://www.googleapis.com/drive/v3",
  driveUploads: "https://www.googleapis.com/upload/drive/v3/files",
} as const;

export function googleAddress(name: keyof typeof ADDRESSES): string {
  const standIn = setting("ZELVANTI_GOOGLE_URL");
  return standIn ? standIn.replace(/\/$/, "") + new URL(ADDRESSES[name]).pathname : ADDRESSES[name];
}

export interface GoogleRequest {
  method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  url: string;
  headers?: Record<string, string | number>;
  body?: Uint8Array | string;
  quietLimitMs?: number;
}

export interface GoogleAnswer {
  status: number;
  headers: IncomingMessage["headers"];
  body: Buffer;
}

/** Why a request failed. `status` is there when Google answered, `code` when it could not be reached. */
export class GoogleError extends Error {
  override readonly name = "GoogleError";
  readonly status?: number;
  readonly code?: string;
  /** Google's own word for it, such as "rateLimitExceeded" or "invalid_grant". */
  readonly reason?: string;

  constructor(
    message: string,
    { status, code, reason }: Pick<GoogleError, "status" | "code" | "reason"> = {},
  ) {
    super(message);
    this.status = status;
    this.code = code;
    this.reason = reason;
  }
}

const QUIET_LIMIT_MS = 30_000;
/** Small pieces, so that a slow line is seen to move. */
const PIECE_BYTES = 16 * 1024;

/** Answers whatever status Google gives; rejects only when there is no whole answer. */
export async function askGoogle(request: GoogleRequest): Promise<GoogleAnswer> {
  const { method, url, headers = {}, quietLimitMs = QUIET_LIMIT_MS } = request;
  const body = asBuffer(request.body ?? "");
  const { request: open } = url.startsWith("https:") ? https : http;
  const outgoing = open(url, {
    method,
    headers: method === "GET" ? headers : { ...headers, "Content-Length": body.length },
    // Given here, it also counts while the connection is being made.
    timeout: quietLimitMs,
  });
  outgoing.on("timeout", () => {
    outgoing.destroy(Object.assign(new Error("Nothing has moved"), { code: "ETIMEDOUT" }));
  });
  try {
    const answer = readAnswer(outgoing);
    void sendBody(outgoing, body);
    return await answer;
  } catch (error) {
    const code = (error as NodeJS.ErrnoException).code ?? "ECONNRESET";
    throw new GoogleError(`The network connection to Google failed (${code})`, { code });
  } finally {
    // Google can refuse an upload before it has all of it, and then takes no more.
    if (!outgoing.writableFinished) outgoing.destroy();
  }
}

/** The same bytes, not a copy: a backup may be large. */
function asBuffer(body: Uint8Array | string): Buffer {
  if (typeof body === "string") return Buffer.from(body, "utf8");
  return Buffer.from(body.buffer, body.byteOffset, body.byteLength);
}

function readAnswer(outgoing: http.ClientRequest): Promise<GoogleAnswer> {
  return new Promise((resolve, reject) => {
    outgoing.on("error", reject);
    outgoing.on("response", (incoming) => {
      const parts: Buffer[] = [];
      incoming.on("data", (part: Buffer) => parts.push(part));
      incoming.on("error", reject);
      incoming.on("end", () => {
        const { statusCode: status = 0, headers } = incoming;
        resolve({ status, headers, body: Buffer.concat(parts) });
      });
    });
  });
}

/** Ends early when the request does; then the rest stays here. */
async function sendBody(outgoing: http.ClientRequest, body: Buffer): Promise<void> {
  for (let start = 0; start < body.length && !outgoing.destroyed; start += PIECE_BYTES) {
    if (outgoing.write(body.subarray(start, start + PIECE_BYTES))) continue;
    await new Promise<void>((resolve) => {
      const goOn = () => {
        outgoing.off("drain", goOn).off("close", goOn);
        resolve();
      };
      outgoing.on("drain", goOn).on("close", goOn);
    });
  }
  outgoing.end();
}

/** The answer's record. What can't be read is not repeated in the error: it may hold a token. */
export function readJson<Answer>({ body }: GoogleAnswer): Answer {
  try {
    return JSON.parse(body.toString("utf8"));
  } catch {
    throw new GoogleError("Google's answer can't be read", { status: 502 });
  }
}

/** Turns an unsuccessful answer into the error that tells why. */
export function refusalOf({ status, body }: GoogleAnswer): GoogleError {
  const { message, reason } = readRefusal(body.toString("utf8"));
  const text = [status === 401 ? "Unauthorized" : "", message ?? `Google answered ${status}`];
  return new GoogleError(text.filter(Boolean).join(": "), { status, reason });
}

/** The services wrap their refusal in a record of its own, the token endpoint has one word. */
function readRefusal(text: string): { message?: string; reason?: string } {
  try {
    const { error } = JSON.parse(text);
    if (typeof error === "string") return { message: error, reason: error };
    return { message: error?.message, reason: error?.errors?.[0]?.reason };
  } catch {
    return {};
  }
}
