import { beforeEach, expect, test, vi } from "vitest";
import { buildBridge } from "./desktop-bridge";
import type { PageTransport } from "./transport";

let requests: [name: string, args: readonly unknown[]][];
let messages: [name: string, args: readonly unknown[]][];
let listeners: { name: string; hear: (...args: unknown[]) => void }[];
let answer: unknown;
let pathOfFile: string;

beforeEach(() => {
  requests = [];
  messages = [];
  listeners = [];
  answer = true;
  pathOfFile = "/home/asha/cas.pdf";
});

function connect(startArguments: string[] = []) {
  const transport: PageTransport = {
    platform: "darwin",
    startArguments,
    async request(name, args) {
      requests.push([name, args]);
      return answer;
    },
    send: (name, args) => void messages.push([name, args]),
    listen(name, hear) {
      const listener = { name, hear };
      listeners.push(listener);
      return () => {
        listeners = listeners.filter((other) => other !== listener);
      };
    },
    pathOf: async () => pathOfFile,
  };
  return buildBridge(transport);
}

function push(name: string, data: unknown) {
  for (const listener of listeners) if (listener.name === name) listener.hear(data);
}

test.each([
  ["--zelvanti-env=development", true],
  ["--zelvanti-env=production", false],
  ["--zelvanti-env=staging", false],
  ["--other=development", false],
])("%s makes a development start: %s", (argument, isDevelopment) => {
  const bridge = connect(["--first", argument]);
  expect(bridge).toMatchObject({ platform: "darwin", isDevelopment, isPackaged: !isDevelopment });
});

test("sends an operation's own arguments and no more", async () => {
  const { api } = connect();
  await (api.notes.delete as (...args: unknown[]) => unknown)(7, "a click's event");
  await api.onboarding.emailSignIn("gmail");
  await api.onboarding.emailSignIn({ provider: "gmail", cancellationId: "a" });
  expect(requests).toEqual([
    ["notes.delete", [7]],
    ["onboarding.emailSignIn", [{ provider: "gmail" }]],
    ["onboarding.emailSignIn", [{ provider: "gmail", cancellationId: "a" }]],
  ]);
  expect(api.analytics.track("home_viewed", { source: "menu" })).toBeUndefined();
  expect(messages).toEqual([["analytics.track", ["home_viewed", { source: "menu" }]]]);
});

test("widens a refused change and leaves every other answer alone", async () => {
  const { api } = connect();
  answer = { blocked: true, data: 1 };
  expect(await api.notes.delete(1)).toStrictEqual({
    blocked: true,
    success: false,
    error: "",
    message: "",
    status: "blocked",
  });
  for (answer of [{ blocked: false, success: true }, false, undefined, null, [], "x"])
    expect(await api.notes.delete(1)).toBe(answer);
});

test("names a picked file by its path, and refuses one without", async () => {
  const { api } = connect();
  const file = new File(["%PDF"], "cas.pdf");
  await api.file.processStatement(file, "secret");
  await api.documentFolder.addToFolder(file, 3);
  expect(requests).toEqual([
    ["file.processStatement", [{ filePath: "/home/asha/cas.pdf", password: "secret" }]],
    ["documentFolder.addToFolder", ["/home/asha/cas.pdf", 3]],
  ]);

  pathOfFile = "";
  const text = "File path not available. Make sure file is from local filesystem.";
  await expect(api.file.processStatement(file, "")).rejects.toThrow(text);
  expect(requests).toHaveLength(2);
  expect(messages).toEqual([["logger.error", ["Error processing file:", text]]]);
});

test("every subscription lives and ends on its own", () => {
  const { events } = connect();
  const hear = vi.fn();
  const endFirst = events.background.onNavUpdateComplete(hear);
  const endSecond = events.background.onNavUpdateComplete(hear);
  push("nav-update-complete", { success: true });
  expect(hear.mock.calls).toEqual([[{ success: true }], [{ success: true }]]);

  endFirst();
  endFirst();
  push("nav-update-complete", { success: false });
  expect(hear).toHaveBeenCalledTimes(3);
  endSecond();
  push("nav-update-complete", { success: false });
  expect(hear).toHaveBeenCalledTimes(3);
});

test("an event without data calls its listener without a value", () => {
  const { events } = connect();
  const hear = vi.fn();
  events.appMode.onWriteBlocked(hear);
  events.update.onUpdateChecking(hear);
  push("write-blocked", {});
  push("update-checking", {});
  expect(hear.mock.calls).toEqual([[], [{}]]);
});
