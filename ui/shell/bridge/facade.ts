/**
 * Stands between the screens and one request group: logs failed calls and turns them into answers
 * that a screen can show, and gives pages outside the application something to draw.
 */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import type { Failure, MessageFailure } from "../../../common/records/results";
import { messageOf } from "../message-of";
import { desktopBridge } from "./desktop-shell";
import { logger } from "./logger";

type Call = (...args: never[]) => Promise<unknown>;
type AnswerOf<Operation> = Operation extends Call ? Awaited<ReturnType<Operation>> : never;

/** What takes the place of an operation's answers. */
interface Substitute<Answer> {
  /** After a failure, which is logged first. Without it the caller gets the failure as it is. */
  fails?(error: unknown): Answer;
  /** Where there is no application around the page. */
  outside: Answer;
}

type Substitutes<Group> = {
  readonly [Name in keyof Group]: Substitute<AnswerOf<Group[Name]>>;
};

/** Whether the group is there is found out once, when the page's code loads. */
export function buildFacade<Group extends object>(
  facade: string,
  groupOf: (api: BridgeApi) => Group | undefined,
  substitutes: Substitutes<NoInfer<Group>>,
): Group {
  const api = desktopBridge()?.api;
  const group = api && (groupOf(api) as Record<string, Call> | undefined);
  const entries = Object.entries<Substitute<unknown>>(substitutes);
  return Object.fromEntries(
    entries.map(([name, { fails, outside }]) => [
      name,
      async (...args: never[]) => {
        if (!group) return outside;
        try {
          return await (group[name] as Call)(...args);
        } catch (error) {
          if (!fails) throw error;
          logger.error(`${facade}: ${name} failed`, error);
          return fails(error);
        }
      },
    ]),
  ) as Group;
}

/** The answers outside the application to whatever can only be done inside. */
export const unavailable: Failure = { success: false, error: "Not available outside desktop app." };
export const notInWeb: MessageFailure = { success: false, message: "Not available in web mode." };

export function rethrow(error: unknown): never {
  throw error;
}

/** A failure with the error's own message, or this one when it has none. */
export function failure(fallback: string): (error: unknown) => Failure {
  return (error) => ({ success: false, error: messageOf(error, fallback) });
}

export function messageFailure(fallback: string): (error: unknown) => MessageFailure {
  return (error) => ({ success: false, message: messageOf(error, fallback) });
}
