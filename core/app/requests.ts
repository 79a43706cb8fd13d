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
 * and the feature that they belong to puts them in service.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import type { Requests } from "../../common/bridge/contract";
import { eachOperation, type Operation } from "../../common/bridge/operations";
import { type AppWindow, platform } from "../platform/platform";
import { logger } from "./log";
import type { RequestTrouble } from "./request-trouble";
import { untilAnswered } from "./unanswered";

export type GroupName = keyof Requests;

/** All handlers of a group. Each gets the operation's arguments and answers at once or later. */
export type RequestHandlers<Group extends GroupName> = HandlersOf<Requests[Group]>;

/**
 * The answer to a change while the application is read-only. A handler gives it too when it had to
 * wait for something and may no longer change anything then.
 */
export const BLOCKED = { blocked: true } as const;
export type Blocked = typeof BLOCKED;

type HandlersOf<Group> = {
  readonly [Name in keyof Group]: Group[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer | Promise<Answer>
    : HandlersOf<Group[Name]>;
};

/** Some handlers of a group whose operations belong to several services. */
type SomeOf<Group> = {
  readonly [Name in keyof Group]?: Group[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Answer | Promise<Awaited<Answer> | Blocked>
    : SomeOf<Group[Name]>;
};

/** A feature's one door in the core: nobody else needs to know what is behind it. */
export interface Feature {
  /** The groups it answers, whole or in part. */
  readonly requests: {
    readonly [Group in GroupName]?: SomeOf<RequestHandlers<Group>>;
  };
  /**
   * Registers what works without being asked by the window: daily services, subscribers, its part in
   * a session. Once per process, before the first window opens.
   */
  start?(): void;
}

/** What decides about changes; it lives in a layer above this one. */
export interface WriteCheck {
  checkWriteAllowed(from: AppWindow | null): boolean | Promise<boolean>;
  /** What stands in the way, for the log. */
  blockingGate(): string | undefined;
}

type Handler = (...args: unknown[]) => unknown;

interface Asker {
  readonly window: AppWindow | null;
  readonly page?: number;
  /** How many sign-outs had begun when it asked. */
  readonly signOutsBefore: number;
  /** Until it is answered: what it has started may go on behind the answer. */
  isReading: boolean;
  hasRead: boolean;
}

const askers = new AsyncLocalStorage<Asker | null>();

/** The window whose request is being served; null outside of a request. */
export function askingWindow(): AppWindow | null {
  return askers.getStore()?.window ?? null;
}

/** Whether the page whose request is being served has gone since: closed, or loaded anew. */
export function isAskingPageGone(): boolean {
  const { window, page } = askers.getStore() ?? {};
  if (!window) return false;
  return window.isDestroyed() || window.pageNumber !== page;
}

// --- the end of a session --------------------------------------------------------------------------

let signOutsBegun = 0;
let signOutsUnderWay = 0;

/**
 * A sign-out may need the vault open for a minute, for the last backup. Whoever stands before the window
 * then is answered as if it were closed already.
 */
export async function hidingVault<Answer>(signOut: () => Promise<Answer>): Promise<Answer> {
  signOutsBegun++;
  signOutsUnderWay++;
  try {
    // Whoever has asked for it, it reads for itself.
    return await askers.run(null, signOut);
  } finally {
    signOutsUnderWay--;
  }
}

export function isVaultHidden(): boolean {
  return signOutsUnderWay > 0;
}

/** For the vault's database, at each look into it. Nobody goes on reading in the next session either. */
export function mayAskerRead(): boolean {
  const asker = askers.getStore();
  if (!asker?.isReading) return true;
  if (isVaultHidden() || asker.signOutsBefore < signOutsBegun) return false;
  asker.hasRead = true;
  return true;
}

/** The path of a file that the user just gave the page; empty for any other that a page names. */
export function pickedPath(path: string): string {
  return askingWindow()?.takePickedFile(path) ? path : "";
}

export class RequestRegistry {
  private readonly operations = new Map<string, Operation>();
  private readonly handlers = new Map<string, Handler>();
  /** What a test has put in the requests' way. */
  trouble?: RequestTrouble;

  constructor(private readonly writes: WriteCheck) {
    eachOperation((name, operation) => this.operations.set(name, operation));
  }

  /** Puts the feature's handlers in service. */
  add(requests: Feature["requests"]): void {
    for (const [group, handlers] of Object.entries(requests)) this.addTree(group, handlers);
  }

  /** Answers the windows from now on. Every operation needs its one handler by then. */
  open(): void {
    const missing = [...this.operations.keys()].filter((name) => !this.handlers.has(name));
    if (missing.length > 0) throw new Error(`Requests without a handler: ${missing.join(", ")}`);
    const { windows } = platform();
    windows.onRequest((name, args, from) => untilAnswered(() => this.answer(name, args, from)));
    windows.onMessage((name, args, from) => {
      this.answer(name, args, from).catch((error) => logger.error(`Message ${name} failed`, error));
    });
  }

  async answer(name: string, args: unknown[], from: AppWindow | null): Promise<unknown> {
    const operation = this.operations.get(name);
    const handler = this.handlers.get(name);
    if (!operation || !handler) throw new Error(`No handler for ${name}`);
    const isGuarded = operation.kind === "changes" && !operation.except?.(...args);
    const run = () =>
      isGuarded ? this.guard(name, () => handler(...args), from) : handler(...args);
    const isReading = !isGuarded && operation.kind !== "session";
    const signOutsBefore = signOutsBegun;
    const page = from?.pageNumber;
    const asker: Asker = { window: from, page, signOutsBefore, isReading, hasRead: false };
    const isLateChange = isGuarded && isVaultHidden();
    try {
      const answer = await askers.run(asker, () =>
        this.trouble ? this.trouble.meet(name, from, run) : run(),
      );
      if (asker.hasRead && signOutsBegun > signOutsBefore)
        throw new Error(`Signed out before ${name} was answered`);
      // It is made, but its answer could hold more than what was sent.
      return isLateChange ? BLOCKED : answer;
    } finally {
      asker.isReading = false;
    }
  }

  private addTree(path: string, entry: object): void {
    const isOperation = this.operations.has(path);
    if (isOperation && this.handlers.has(path)) throw new Error(`Two handlers for ${path}`);
    if (isOperation) this.handlers.set(path, entry as Handler);
    else if (typeof entry === "function") throw new Error(`The contract has no request ${path}`);
    else
      for (const name of Object.keys(entry)) this.addTree(`${path}.${name}`, entry[name as never]);
  }

  private async guard(name: string, run: () => unknown, from: AppWindow | null): Promise<unknown> {
    try {
      if (await this.writes.checkWriteAllowed(from)) return await run();
    } catch (error) {
      logger.error("writeGuard: unhandled error in handler channel=%s", name, error);
      throw error;
    }
    const primaryBlockingGate = this.writes.blockingGate();
    logger.debug("writeGuard: blocked write on channel=%s", name, { primaryBlockingGate });
    return BLOCKED;
  }
}
