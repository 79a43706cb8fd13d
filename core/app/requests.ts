/**
 * Where the window's requests arrive: finds the handler of each, and lets nothing through that
 * changes data while the application is read-only.
 *
 * A group's handlers are one plain object beside the services they call:
 *
 *     export const tourRequests: RequestHandlers<"tours"> = {
 *       isCompleted: (tourId) => ...,
 *       markCompleted: (tourId) => ...,
 *     };
 *
 * and one line in `core/requests.ts` puts them in service.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import type { Requests } from "../../common/bridge/contract";
import { eachOperation, type Operation } from "../../common/bridge/operations";
import { type AppWindow, platform } from "../platform/platform";
import { logger } from "./log";

export type GroupName = keyof Requests;

/** All handlers of a group. Each gets the operation's arguments and answers at once or later. */
export type RequestHandlers<Group extends GroupName> = HandlersOf<Requests[Group]>;

type HandlersOf<Group> = {
  readonly [Name in keyof Group]: Group[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer | Promise<Answer>
    : HandlersOf<Group[Name]>;
};

/** Some handlers of a group whose operations belong to several services. */
type SomeOf<Group> = {
  readonly [Name in keyof Group]?: Group[Name] extends (...args: never[]) => unknown
    ? Group[Name]
    : SomeOf<Group[Name]>;
};

/** What decides about changes; it lives in a layer above this one. */
export interface WriteCheck {
  checkWriteAllowed(from: AppWindow | null): boolean | Promise<boolean>;
  /** What stands in the way, for the log. */
  blockingGate(): string | undefined;
}

type Handler = (...args: unknown[]) => unknown;

const askingWindows = new AsyncLocalStorage<AppWindow | null>();

/** The window whose request is being served; null outside of a request. */
export function askingWindow(): AppWindow | null {
  return askingWindows.getStore() ?? null;
}

/** Stands in for operations, or a whole group of them, whose service doesn't exist yet. */
export async function notBuiltYet(): Promise<never> {
  throw new Error("This part of Zelvanti isn't available yet.");
}

export class RequestRegistry {
  private readonly operations = new Map<string, Operation>();
  private readonly handlers = new Map<string, Handler>();

  constructor(private readonly writes: WriteCheck) {
    eachOperation((name, operation) => this.operations.set(name, operation));
  }

  /** Puts handlers of a group in service; what there is no service for is `notBuiltYet`. */
  add<Group extends GroupName>(
    group: Group,
    handlers: SomeOf<RequestHandlers<Group>> | typeof notBuiltYet,
  ): void {
    this.take(group, handlers);
  }

  /** Answers the windows from now on. Every operation needs its one handler by then. */
  open(): void {
    const missing = [...this.operations.keys()].filter((name) => !this.handlers.has(name));
    if (missing.length > 0) throw new Error(`Requests without a handler: ${missing.join(", ")}`);
    platform().windows.onRequest((name, args, from) => this.answer(name, args, from));
  }

  async answer(name: string, args: unknown[], from: AppWindow | null): Promise<unknown> {
    const operation = this.operations.get(name);
    const handler = this.handlers.get(name);
    if (!operation || !handler) throw new Error(`No handler for ${name}`);
    return askingWindows.run(from, () =>
      operation.kind === "changes" ? this.guard(name, handler, args, from) : handler(...args),
    );
  }

  /** The names of all operations that only have the stand-in. */
  notBuilt(): string[] {
    return [...this.handlers].flatMap(([name, handler]) => (handler === notBuiltYet ? [name] : []));
  }

  private take(path: string, handlers: object | Handler): void {
    if (this.operations.has(path)) {
      if (this.handlers.has(path)) throw new Error(`Two handlers for ${path}`);
      this.handlers.set(path, handlers as Handler);
      return;
    }
    const members =
      handlers === notBuiltYet
        ? this.membersOf(path).map((name) => [name, notBuiltYet] as const)
        : Object.entries(handlers);
    if (members.length === 0) throw new Error(`No such request: ${path}`);
    for (const [name, member] of members) this.take(`${path}.${name}`, member);
  }

  private membersOf(path: string): string[] {
    const inside = [...this.operations.keys()].filter((name) => name.startsWith(`${path}.`));
    return [...new Set(inside.map((name) => name.slice(path.length + 1).split(".")[0] as string))];
  }

  private async guard(name: string, handler: Handler, args: unknown[], from: AppWindow | null) {
    try {
      if (await this.writes.checkWriteAllowed(from)) return await handler(...args);
    } catch (error) {
      logger.error("writeGuard: unhandled error in handler channel=%s", name, error);
      throw error;
    }
    const primaryBlockingGate = this.writes.blockingGate();
    logger.debug("writeGuard: blocked write on channel=%s", name, { primaryBlockingGate });
    return { blocked: true };
  }
}
