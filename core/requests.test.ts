/**
 * The whole way of a request without a browser: the pages' bridge on one side, the core's handlers on
 * the other, joined directly.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, expectTypeOf, test } from "vitest";
import { buildBridge } from "../common/bridge/desktop-bridge";
import { eachOperation } from "../common/bridge/operations";
import { EVENTS } from "../common/bridge/pushes";
import type { PageTransport } from "../common/bridge/transport";
import { decode, encode } from "../common/bridge/wire";
import type { GateStatus } from "../common/records/app-mode";
import { type RequestHandlers, RequestRegistry } from "./app/requests";
import { AppModeService, checkWriteAllowed } from "./notices/app-mode";
import { EventBroadcaster } from "./notices/event-broadcaster";
import { type TestPlatform, useTestPlatform } from "./platform/test-platform";
import { startFeatures } from "./requests";

let machine: TestPlatform;
const openWrites = { checkWriteAllowed: () => true, blockingGate: () => undefined };

beforeEach(() => {
  machine = useTestPlatform();
  EventBroadcaster.getInstance().setMainWindow(machine.window);
  AppModeService.getInstance().reset();
  machine.pushes.length = 0;
});

/** Values cross as in the real window: written down on one side, read on the other. */
function connect(requests: RequestRegistry) {
  const cross = (value: unknown) => decode(encode(value));
  const transport: PageTransport = {
    platform: "win32",
    startArguments: ["--zelvanti-env=development"],
    request: async (name, args) =>
      cross(await requests.answer(name, cross(args) as unknown[], machine.window)),
    send: (name, args) => void requests.answer(name, cross(args) as unknown[], machine.window),
    listen: () => () => {},
    pathOf: async () => "",
  };
  return buildBridge(transport);
}

const ready = { ok: true, updatedAt: "2026-04-01T10:00:00.000Z" };

function openAllGates() {
  const mode = AppModeService.getInstance();
  mode.reportGateStatus("syncLock", { ...ready, state: "held" });
  mode.reportGateStatus("dataUpToDate", { ...ready, state: "upToDate" });
  mode.reportGateStatus("schemaCompatible", { ...ready, state: "ready" });
}

test("offers every operation and every event as a real property", () => {
  const { api, events, logger, window } = connect(startFeatures());
  const functionsIn = (group: object, path = ""): string[] =>
    Object.entries(group).flatMap(([name, member]) =>
      typeof member === "function" ? path + name : functionsIn(member, `${path}${name}.`),
    );
  const operations: string[] = [];
  eachOperation((name) => operations.push(name));
  expect(functionsIn({ ...api, logger, window }).sort()).toEqual(operations.sort());
  const pushes = Object.entries(EVENTS).flatMap(([group, members]) =>
    Object.keys(members).map((name) => `${group}.${name}`),
  );
  expect(functionsIn(events)).toEqual(pushes);
});

test("answers before there is a vault", async () => {
  const { api } = connect(startFeatures());
  expect(await api.app.getVersion()).toBe("1.0.0");
  expect(await api.app.getDbSchemaVersion()).toBeNull();
  expect(await api.account.getProfile()).toBeNull();
  expect(await api.appMode.getSnapshot()).toEqual({
    mode: "read_only",
    gates: {},
    primaryBlockingGate: "syncLock",
  });
  expect(await api.netWorth.getSnapshot()).toEqual({
    success: false,
    message: "Database connection is not available. Please re-authenticate to continue.",
  });
});

test("refuses every change until all gates are open", async () => {
  const added: string[] = [];
  const requests = new RequestRegistry({ checkWriteAllowed, blockingGate: () => "syncLock" });
  requests.add({
    notes: {
      create({ title }) {
        added.push(title);
        return { success: false, error: "Unable to save. Please try again." };
      },
    },
  });
  const { api } = connect(requests);
  expect(await api.notes.create({ title: "Locker" })).toStrictEqual({
    blocked: true,
    success: false,
    error: "",
    message: "",
    status: "blocked",
  });
  expect(machine.pushes).toEqual([{ channel: "write-blocked", args: [{}] }]);
  expect(added).toEqual([]);

  openAllGates();
  expect(AppModeService.getInstance().getSnapshot().mode).toBe("read_write");
  const answer = await api.notes.create({ title: "Locker" });
  expect(answer).toEqual({ success: false, error: "Unable to save. Please try again." });
  expect(added).toEqual(["Locker"]);
});

test("lets a lapsed sign-in be renewed and a statement be asked for while read-only", async () => {
  const { api } = connect(startFeatures());
  await api.backup.reconnectEmail(1).catch(() => {});
  await api.portal.open("cams").catch(() => {});
  expect(machine.pushes).toEqual([]);
  expect(await api.portal.open("cdsl")).toMatchObject({ blocked: true });
});

test("hands every value over as it was", async () => {
  const seen: unknown[] = [];
  const requests = new RequestRegistry(openWrites);
  const bytes = new Uint8Array([0, 127, 255]);
  const timestamp = new Date("2026-04-01T10:00:00.000Z");
  const notification = { id: "1", type: "info", priority: 1, title: "T", message: "M" } as const;
  requests.add({
    netWorth: {
      getSnapshot(accounts) {
        seen.push(accounts);
        throw new Error("Couldn't add it up: ₹1,00,000 is missing");
      },
    },
    document: {
      getContent: () => ({ success: true, data: bytes, mimeType: "a/b", originalFilename: "c" }),
    },
    background: { getNotifications: () => [{ ...notification, timestamp, read: false }] },
  });

  const { api } = connect(requests);
  const asked = [() => api.netWorth.getSnapshot(), () => api.netWorth.getSnapshot([])];
  for (const ask of asked)
    await expect(ask()).rejects.toThrow(/^Couldn't add it up: ₹1,00,000 is missing$/);
  expect(seen).toEqual([undefined, []]);
  expect(await api.document.getContent("1")).toMatchObject({ data: bytes });
  expect((await api.background.getNotifications())[0]?.timestamp).toEqual(timestamp);
});

test("doesn't start with a request unanswered, answered twice or unknown", () => {
  const requests = new RequestRegistry(openWrites);
  requests.add({ tours: { isCompleted: () => true } });
  expect(() => requests.open()).toThrow(/without a handler: .*tours\.markCompleted/);
  expect(() => requests.add({ tours: { isCompleted: () => false } })).toThrow(
    "Two handlers for tours.isCompleted",
  );
  const misspelt = { markComplete: () => true } as object;
  expect(() => requests.add({ tours: misspelt })).toThrow("The contract has no request tours");
});

test("no feature is forgotten in the list", () => {
  const list = readFileSync(join(import.meta.dirname, "requests.ts"), "utf8");
  const written = readdirSync(import.meta.dirname, { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith("-requests.ts"))
    .map((file) => file.replaceAll("\\", "/").replace(/\.ts$/, ""));
  expect(written).toContain("app/app-requests");
  expect(written.filter((file) => !list.includes(`"./${file}"`))).toEqual([]);
});

test("a slip on either side doesn't compile", () => {
  const mistakes = () => {
    const { api, events } = connect(new RequestRegistry(openWrites));
    // @ts-expect-error no such operation
    api.notes.craete({ title: "Locker" });
    // @ts-expect-error a note has a title
    api.notes.create({ titel: "Locker" });
    // @ts-expect-error an id is a number
    api.notes.delete("1");
    // @ts-expect-error no such event
    events.background.onNavUpdated(() => {});
    // @ts-expect-error the event says whether it worked, nothing else
    events.background.onNavUpdateComplete(({ date }) => date);

    // @ts-expect-error a handler is missing
    const incomplete: RequestHandlers<"tours"> = { isCompleted: () => true };
    // @ts-expect-error the answer is a yes or no
    const wrong: Partial<RequestHandlers<"tours">> = { isCompleted: () => "yes" };
    // @ts-expect-error no such gate state
    const status: GateStatus<"syncLock"> = { ...ready, state: "upToDate" };
    return [incomplete, wrong, status];
  };
  expect(mistakes).toBeTypeOf("function");

  const { api } = connect(new RequestRegistry(openWrites));
  type Saved = Awaited<ReturnType<typeof api.notes.create>>;
  expectTypeOf<Extract<Saved, { blocked: true }>>().not.toBeNever();
  type Listed = Awaited<ReturnType<typeof api.notes.list>>;
  expectTypeOf<Extract<Listed, { blocked: true }>>().toBeNever();
});
