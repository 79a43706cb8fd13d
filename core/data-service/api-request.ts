/** One JSON request to the data service, with a time limit; each way to fail has an error of its own. */
import {
  HttpAuthError,
  HttpClientError,
  HttpNetworkError,
  HttpServerError,
} from "../app/http-errors";
import { AnswerTooLong, readText } from "../platform/answer-length";
import { serviceAddress } from "../platform/settings";

export interface ApiRequestOptions {
  body?: unknown;
  headers?: Record<string, string>;
  timeoutMs?: number;
  signal?: AbortSignal;
}

export type ApiMethod = "GET" | "POST" | "PUT" | "DELETE";

const DEFAULT_LIMIT_MS = 15_000;

export function getApiBaseUrl(): string {
  const url = serviceAddress();
  if (!url) throw new HttpNetworkError("The address of the data service is not set");
  return url.replace(/\/$/, "");
}

/** Answers the parsed JSON, or nothing when the answer holds none. */
export async function apiRequest<Answer>(
  method: ApiMethod,
  path: string,
  { body, headers, timeoutMs = DEFAULT_LIMIT_MS, signal }: ApiRequestOptions = {},
): Promise<Answer | undefined> {
  const url = getApiBaseUrl() + (path.startsWith("/") ? path : `/${path}`);
  const silence = new SilenceLimit(timeoutMs);
  try {
    const response = await fetch(url, {
      method,
      headers: { "Content-Type": "application/json", ...headers },
      body: method === "GET" || body === undefined ? undefined : JSON.stringify(body),
      signal: signal ? AbortSignal.any([silence.signal, signal]) : silence.signal,
    });
    silence.heard();
    const text = await readText(response, () => silence.heard());
    const json = isJson(response) ? parse(text) : undefined;
    if (!response.ok) throw refusal(response.status, json);
    return response.status === 204 ? undefined : (json as Answer | undefined);
  } catch (error) {
    if (silence.signal.aborted)
      throw new HttpNetworkError(`Request timed out after ${timeoutMs}ms`, "TIMEOUT");
    if (error instanceof AnswerTooLong) throw new HttpNetworkError(error.message);
    // What went wrong on the line stands behind the general "fetch failed".
    throw error instanceof TypeError && error.cause ? error.cause : error;
  } finally {
    silence.end();
  }
}

/** Ends a request when the service keeps silent for too long, at first or between two bytes. */
class SilenceLimit {
  private readonly controller = new AbortController();
  private timer: NodeJS.Timeout;

  constructor(private readonly limitMs: number) {
    this.timer = this.start();
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  heard(): void {
    clearTimeout(this.timer);
    this.timer = this.start();
  }

  end(): void {
    clearTimeout(this.timer);
  }

  /** The line's own time: it doesn't follow a clock that is set. */
  private start(): NodeJS.Timeout {
    return setTimeout(() => this.controller.abort(), this.limitMs);
  }
}

function isJson(response: Response): boolean {
  return (response.headers.get("Content-Type") ?? "").includes("application/json");
}

function parse(text: string): unknown {
  try {
    return text.trim() ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

function refusal(status: number, json: unknown): Error {
  const { detail: stated, message } = (json ?? {}) as { detail?: unknown; message?: unknown };
  // A record may repeat what was sent, an identity token too, and errors end in the log.
  const detail = [stated, message].find((told) => typeof told === "string");
  if (status === 401) return new HttpAuthError(detail ?? "Unauthorized", status);
  if (status >= 500) return new HttpServerError(detail ?? "Server error", status, detail);
  return new HttpClientError(detail ?? `Request failed with status ${status}`, status, detail);
}
