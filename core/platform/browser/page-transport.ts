/**
 * The page's end of the way to the core. It runs in the main window before any other script, hands
 * the transport to the bridge script and keeps nothing else where a page could find it.
 */
import { type PageTransport, TRANSPORT_NAME } from "../../../common/bridge/transport";
import { decode, encode } from "../../../common/bridge/wire";
import { refuseEdgeSearch } from "./edge-search";
import {
  CALL_NAME,
  DELIVER_NAME,
  type Delivery,
  LARGE_ANSWERS,
  START_NAME,
  type StartValues,
} from "./messages";
import { setClockAhead } from "./page-clock";

type PageGlobal = Record<string, unknown>;
const page = globalThis as unknown as PageGlobal;

/** Takes a value off the global scope, so that only this script holds it. */
function take<T>(name: string): T {
  const value = page[name] as T;
  delete page[name];
  return value;
}

const callCore = take<(message: string) => void>(CALL_NAME);
const start = take<StartValues>(START_NAME);
setClockAhead(start.clockAhead);
const isMac = start.platform === "darwin";
refuseEdgeSearch(isMac);

interface Waiting {
  resolve: (value: unknown) => void;
  reject: (error: Error) => void;
}
const waiting = new Map<number, Waiting>();
const listeners = new Map<string, Set<(...args: unknown[]) => void>>();
let lastRequest = 0;

function settle(request: number, worked: boolean, value: unknown): void {
  const { resolve, reject } = waiting.get(request) ?? {};
  waiting.delete(request);
  if (worked) return resolve?.(value);
  const { message, name } = value as { message: string; name: string };
  const error = new Error(message);
  error.name = name;
  reject?.(error);
}

async function fetchPart(ticket: string, start: number): Promise<Uint8Array> {
  const load = async () => {
    const response = await fetch(`${LARGE_ANSWERS}${ticket}/${start}`);
    if (!response.ok) throw new Error("The answer is gone");
    return new Uint8Array(await response.arrayBuffer());
  };
  // What the core couldn't hand over in the quick way, it hands over in the sure one.
  return load().catch(load);
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array {
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}

async function fetchLargeAnswer(request: number, ticket: string, length: number): Promise<void> {
  try {
    let answer = await fetchPart(ticket, 0);
    while (answer.length < length) answer = joined(answer, await fetchPart(ticket, answer.length));
    const textLength = new DataView(answer.buffer).getUint32(0, true);
    const text = new TextDecoder().decode(answer.subarray(4, 4 + textLength));
    settle(request, true, decode(text, answer.subarray(4 + textLength)));
  } catch (error) {
    settle(request, false, { name: "Error", message: (error as Error).message });
  }
  callCore(JSON.stringify(["fetched", 0, ticket, ""]));
}

/** The core calls this with everything that it sends. Held under a symbol-like name that pages don't use. */
Object.defineProperty(page, DELIVER_NAME, {
  value: (message: Delivery) => {
    switch (message[0]) {
      case "answer":
        return settle(message[1], message[2], decode(message[3]));
      case "large-answer":
        return void fetchLargeAnswer(message[1], message[2], message[3]);
      case "push":
        for (const listener of [...(listeners.get(message[1]) ?? [])]) {
          try {
            listener(...(decode(message[2]) as unknown[]));
          } catch (error) {
            console.error(error);
          }
        }
        return undefined;
      case "file":
        return pickedFiles.get(message[1]);
    }
  },
});

const pickedFiles = new Map<number, File>();

function ask(kind: "request" | "path-of-file", channel: string, args: string): Promise<unknown> {
  const request = ++lastRequest;
  return new Promise((resolve, reject) => {
    waiting.set(request, { resolve, reject });
    callCore(JSON.stringify([kind, request, channel, args]));
  });
}

const transport: PageTransport = {
  platform: start.platform,
  startArguments: start.startArguments,
  request: (channel, args) => ask("request", channel, encode(args)),
  send: (channel, args) => callCore(JSON.stringify(["send", 0, channel, encode(args)])),
  listen(channel, listener) {
    // A listener of its own for each subscription, also when one callback subscribes twice.
    const own = (...args: unknown[]) => listener(...args);
    const channelListeners = listeners.get(channel) ?? new Set();
    listeners.set(channel, channelListeners.add(own));
    return () => channelListeners.delete(own);
  },
  async pathOf(file) {
    const place = ++lastRequest;
    pickedFiles.set(place, file);
    try {
      return (await ask("path-of-file", "", String(place))) as string;
    } finally {
      pickedFiles.delete(place);
    }
  },
};

page[TRANSPORT_NAME] = transport;

const tell = (kind: "focused" | "resized") => callCore(JSON.stringify([kind, 0, "", ""]));

addEventListener("focus", () => tell("focused"));
let resizing: ReturnType<typeof setTimeout> | undefined;
addEventListener("resize", () => {
  clearTimeout(resizing);
  resizing = setTimeout(tell, 300, "resized");
});

// The window never leaves its pages: what would lead away is handed to the system's own programs.
const openOutside = (url: string) => callCore(JSON.stringify(["open-link", 0, url, ""]));

window.open = (url) => {
  if (url) openOutside(new URL(String(url), location.href).href);
  return null;
};

function followLink(event: MouseEvent): void {
  const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
  if (!link?.href || event.defaultPrevented) return;
  const leadsAway = !link.href.startsWith(`${location.origin}/`) && !link.href.startsWith("blob:");
  if (!leadsAway && link.target !== "_blank" && event.type === "click") return;
  event.preventDefault();
  if (leadsAway) openOutside(link.href);
}
addEventListener("click", followLink);
// The middle button would open a tab of its own.
addEventListener("auxclick", (event) => event.button === 1 && followLink(event));

// A file dropped beside a place made for it would otherwise replace the page.
for (const kind of ["dragover", "drop"] as const)
  addEventListener(kind, (event) => {
    if (!event.defaultPrevented) event.preventDefault();
  });

/** Nothing can be pasted into a date, and over a link in a note the menu has other ways out. */
const TAKES_PASTE = ":read-write:not(:disabled, [type=date], a, a *)";

// The browser's menu sends selected text, a picture or the whole page to its maker's services.
addEventListener(
  "contextmenu",
  (event) => {
    const [target] = event.composedPath();
    const takesPaste = target instanceof Element && target.matches(TAKES_PASTE);
    const selection = getSelection();
    // On a Mac the click itself selects the nearest word, and only an empty field could be pasted into.
    if (takesPaste && isMac && String(selection)) selection?.modify("move", "forward", "character");
    if (!takesPaste || String(selection)) event.preventDefault();
  },
  true,
);
