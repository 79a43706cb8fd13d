/**
 * What all local doubles share: one small HTTP server, and controls that a test calls as plain
 * methods, in the same process or, under `/__control`, from another one.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export type Handler = (request: IncomingMessage, response: ServerResponse) => Promise<void> | void;

export interface RunningServer {
  readonly url: string;
  close(): Promise<void>;
}

/** Serves on the loopback address; the port is the system's choice unless one is named. */
export async function serve(handler: Handler, port = 0): Promise<RunningServer> {
  const server = createServer((request, response) => {
    Promise.resolve(handler(request, response)).catch((error) => {
      if (response.headersSent || response.destroyed) return void response.destroy();
      answerJson(response, 500, { error: error instanceof Error ? error.message : String(error) });
    });
  });
  // Whoever asks ends a resting connection. On a busy machine this side would, just as the next request comes.
  server.keepAliveTimeout = 0;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  const { port: chosen } = server.address() as AddressInfo;
  return { url: `http://127.0.0.1:${chosen}`, close: () => close(server) };
}

function close(server: Server): Promise<void> {
  return new Promise((resolve) => {
    server.close(() => resolve());
    server.closeAllConnections();
  });
}

export function answerJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { "Content-Type": "application/json; charset=UTF-8" });
  response.end(JSON.stringify(body));
}

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part as Buffer);
  return Buffer.concat(parts);
}

// --- controls from another process ---------------------------------------------------------------

const CONTROL_PATH = "/__control";

export function isControlRequest(request: IncomingMessage): boolean {
  return request.url === CONTROL_PATH;
}

/** Calls the method that the request names; only methods of the class itself can be named. */
export async function answerControl(
  controls: object,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { method, args } = JSON.parse((await readBody(request)).toString("utf8"));
  const called = Object.getOwnPropertyNames(Object.getPrototypeOf(controls)).includes(method)
    ? Reflect.get(controls, method)
    : undefined;
  if (typeof called !== "function") return answerJson(response, 404, { error: `No ${method}` });
  answerJson(response, 200, { value: (await called.apply(controls, args)) ?? null });
}

/** The same methods, each answering a promise. */
export type Remote<T> = {
  [Name in keyof T as T[Name] extends (...args: never[]) => unknown
    ? Name
    : never]: T[Name] extends (...args: infer Arguments) => infer Answer
    ? (...args: Arguments) => Promise<Awaited<Answer>>
    : never;
};

/** The controls of a double that runs in another process. */
export function controlsAt<T>(url: string): Remote<T> {
  const call = async (method: string, args: unknown[]) => {
    const answer = await fetch(url + CONTROL_PATH, {
      method: "POST",
      body: JSON.stringify({ method, args }),
    });
    const { value, error } = (await answer.json()) as { value?: unknown; error?: string };
    if (!answer.ok) throw new Error(error);
    return value;
  };
  return new Proxy({} as Remote<T>, {
    get: (_target, method) =>
      // A promise would ask for "then" first of all.
      method === "then" ? undefined : (...args: unknown[]) => call(String(method), args),
  });
}
