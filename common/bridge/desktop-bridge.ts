/**
 * The one object through which the pages reach the core. It is built from the tables of operations
 * and pushes, and adds little of its own: refused changes get a form that every screen understands,
 * and a file that the user picked is named by its path.
 */
import type { FundViews, FundViewType } from "../records/funds";
import type { EmailSignInRequest } from "../records/onboarding";
import type { MessageFailure, Success } from "../records/results";
import type { StockViews } from "../records/stocks";
import type { Requests } from "./contract";
import { isOperation, OPERATIONS, type Operation } from "./operations";
import { type BridgeEvents, EVENTS } from "./pushes";
import type { PageTransport } from "./transport";
import { isWriteBlocked, WRITE_BLOCKED, type WriteBlockedReply } from "./write-blocked";

/** The name under which the pages find the bridge on their global scope. */
export const BRIDGE_NAME = "zelvanti";

export interface DesktopBridge {
  /** "darwin" or "win32" */
  readonly platform: string;
  readonly isDevelopment: boolean;
  readonly isPackaged: boolean;
  /** The window has no frame of its own, so the pages draw its buttons. */
  readonly isFrameless: boolean;
  /** Base addresses of the services that have websites' icons, in the order to ask them. */
  readonly iconServices: readonly string[];
  readonly api: BridgeApi;
  readonly events: BridgeEvents;
  readonly logger: Calls["logger"];
  readonly window: Calls["window"];
}

/** Every operation as the pages call it, straight from the contract. */
type Calls = CallsOf<Requests, typeof OPERATIONS>;

type CallsOf<Group, Table> = {
  readonly [Name in keyof Group & keyof Table]: Group[Name] extends (
    ...args: infer Args
  ) => infer Answer
    ? (...args: Args) => Outcome<Table[Name], Answer>
    : CallsOf<Group[Name], Table[Name]>;
};

type Outcome<Entry, Answer> =
  Entry extends Operation<number, "tells">
    ? undefined
    : Entry extends Operation<number, "changes">
      ? Promise<Answer | WriteBlockedReply>
      : Promise<Answer>;

/** The same, but for the few operations that take something else from the pages than they send on. */
export interface BridgeApi extends Omit<Calls, "logger" | "window" | AdaptedGroup> {
  readonly mutualFunds: Omit<Calls["mutualFunds"], "getDetailedView"> & {
    /** The rows follow from the view that was asked for. */
    getDetailedView<View extends FundViewType>(query: {
      selectedAccounts: string[];
      viewType: View;
    }): Promise<Success<{ data: FundViews[View][] }> | MessageFailure>;
  };
  readonly demat: Omit<Calls["demat"], "getStockDetailedView"> & {
    getStockDetailedView<View extends keyof StockViews>(query: {
      dpIds: number[];
      viewType: View;
    }): Promise<Success<{ data: StockViews[View][] }> | (MessageFailure & { data: never[] })>;
  };
  readonly file: {
    processStatement(file: File, password: string): ReturnType<Calls["file"]["processStatement"]>;
  };
  readonly documentFolder: Omit<Calls["documentFolder"], "addToRoot" | "addToFolder"> & {
    addToRoot(file: File): ReturnType<Calls["documentFolder"]["addToRoot"]>;
    addToFolder(file: File, folderId: number): ReturnType<Calls["documentFolder"]["addToFolder"]>;
  };
  readonly onboarding: Omit<Calls["onboarding"], "emailSignIn"> & {
    emailSignIn(
      provider: string | EmailSignInRequest,
    ): ReturnType<Calls["onboarding"]["emailSignIn"]>;
  };
}
type AdaptedGroup = "mutualFunds" | "demat" | "file" | "documentFolder" | "onboarding";

export function buildBridge(transport: PageTransport): DesktopBridge {
  const { window, logger, ...calls } = buildCalls(OPERATIONS, "", transport) as Calls;
  const startValue = (name: string) =>
    transport.startArguments.find((argument) => argument.startsWith(name))?.slice(name.length);
  const isDevelopment = startValue(ENVIRONMENT_ARGUMENT) === "development";
  return {
    platform: transport.platform,
    isDevelopment,
    isPackaged: !isDevelopment,
    isFrameless: transport.startArguments.includes(FRAMELESS_ARGUMENT),
    iconServices: startValue(ICONS_ARGUMENT)?.split(" ") ?? [],
    api: adaptCalls(calls, pathFinder(transport, logger)),
    events: buildEvents(transport),
    logger,
    window,
  };
}

const ENVIRONMENT_ARGUMENT = "--zelvanti-env=";
const ICONS_ARGUMENT = "--zelvanti-icons=";
const FRAMELESS_ARGUMENT = "--zelvanti-frameless";

/** Turns a group of the table into the same group of functions that ask the core. */
function buildCalls(group: object, path: string, transport: PageTransport): object {
  return Object.fromEntries(
    Object.entries(group).map(([name, entry]) => [
      name,
      isOperation(entry)
        ? buildCall(`${path}${name}`, entry, transport)
        : buildCalls(entry, `${path}${name}.`, transport),
    ]),
  );
}

function buildCall(name: string, { kind, argumentCount }: Operation, transport: PageTransport) {
  if (kind === "tells")
    return (...args: unknown[]) => transport.send(name, args.slice(0, argumentCount));
  return async (...args: unknown[]) => {
    const answer = await transport.request(name, args.slice(0, argumentCount));
    return isWriteBlocked(answer) ? { ...WRITE_BLOCKED } : answer;
  };
}

function adaptCalls(
  calls: Omit<Calls, "logger" | "window">,
  pathOf: (file: File, failure: string) => Promise<string>,
): BridgeApi {
  const { file, documentFolder, onboarding } = calls;
  return {
    ...calls,
    mutualFunds: calls.mutualFunds as BridgeApi["mutualFunds"],
    demat: calls.demat as BridgeApi["demat"],
    file: {
      processStatement: async (statement, password) => {
        const filePath = await pathOf(statement, "Error processing file:");
        return file.processStatement({ filePath, password });
      },
    },
    documentFolder: {
      ...documentFolder,
      addToRoot: async (added) =>
        documentFolder.addToRoot(await pathOf(added, "Error adding file to vault root:")),
      addToFolder: async (added, folderId) =>
        documentFolder.addToFolder(
          await pathOf(added, "Error adding file to vault folder:"),
          folderId,
        ),
    },
    onboarding: {
      ...onboarding,
      emailSignIn: (provider) =>
        onboarding.emailSignIn(typeof provider === "string" ? { provider } : provider),
    },
  };
}

/** The core reads a picked file itself; a file that only exists in the page has no path. */
function pathFinder(transport: PageTransport, logger: Calls["logger"]) {
  return async (file: File, failure: string): Promise<string> => {
    try {
      const path = await transport.pathOf(file);
      if (path) return path;
      throw new Error("File path not available. Make sure file is from local filesystem.");
    } catch (error) {
      logger.error(failure, (error as Error).message);
      throw error;
    }
  };
}

function buildEvents(transport: PageTransport): BridgeEvents {
  const subscribe =
    ({ name, withData }: { name: string; withData: boolean }) =>
    (callback: (data?: unknown) => void) =>
      transport.listen(name, (data) => (withData ? callback(data) : callback()));
  return Object.fromEntries(
    Object.entries(EVENTS).map(([group, events]) => [
      group,
      Object.fromEntries(
        Object.entries(events).map(([event, push]) => [event, subscribe(push)] as const),
      ),
    ]),
  ) as unknown as BridgeEvents;
}
