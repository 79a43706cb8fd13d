/** The pages' side of the bridge: its script, the log, and the services over the request groups. */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BRIDGE_NAME } from "../../../common/bridge/desktop-bridge";
import { type PageTransport, TRANSPORT_NAME } from "../../../common/bridge/transport";

/**
 * Each test loads fresh modules around a fake transport. startPage puts the transport on the
 * global object and runs the bridge script; only then does the test import the module it is about,
 * because a facade looks for the bridge once, on loading. One-way messages such as log lines
 * collect in sent, while requests go to whatever function request holds at that moment.
 */
const scope = globalThis as Record<string, unknown>;
let sent: [name: string, args: readonly unknown[]][];
let request: PageTransport["request"];

beforeEach(() => {
  // Without this, a second import of ./main would not run the script again, and facades would keep
  // the group they found in an earlier test.
  vi.resetModules();
  sent = [];
  request = async () => [];
  for (const level of ["info", "warn", "error", "debug"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

afterEach(() => {
  vi.restoreAllMocks();
  // A bridge left behind would make the tests without the application find one.
  delete scope[BRIDGE_NAME];
});

/** Runs the bridge script as the shell does, then loads a module of the pages. */
async function startPage(environment: string) {
  const transport: PageTransport = {
    platform: "win32",
    startArguments: [`--zelvanti-env=${environment}`],
    // Looks request up at each call, so a test can change the answers after the bridge is built.
    // Passing request itself would fix the one from beforeEach.
    request: (name, args) => request(name, args),
    send: (name, args) => void sent.push([name, args]),
    listen: () => () => {},
    pathOf: async () => "",
  };
  // Must be in place before the import, since the script reads and deletes it while loading.
  scope[TRANSPORT_NAME] = transport;
  await import("./main");
  // Drops what the script logged while starting, so that tests compare only their own lines.
  sent = [];
}

test("the script takes the transport away and leaves a bridge that nobody can change", async () => {
  await startPage("production");
  expect(scope).not.toHaveProperty(TRANSPORT_NAME);
  const { desktopBridge, isDesktopShell } = await import("./desktop-shell");
  expect(isDesktopShell()).toBe(true);
  const notes = desktopBridge()?.api.notes as unknown as Record<string, unknown>;
  // Modules run in strict mode, where writing to a frozen object throws instead of being ignored.
  expect(() => {
    notes.list = () => ["forged"];
  }).toThrow(TypeError);
});

test("without the application there is no bridge", async () => {
  await import("./main");
  const { isAppDevelopment, isDesktopShell } = await import("./desktop-shell");
  expect([isDesktopShell(), isAppDevelopment()]).toEqual([false, false]);
});

// Outside development debug is dropped altogether, while info and warn still go to the core in
// production without showing in the console. A browser has no core, so there only the console gets
// the errors.
test.each([
  ["development", ["info", "warn", "error", "debug"], ["info", "warn", "error", "debug"]],
  ["production", ["info", "warn", "error"], ["error"]],
  ["an ordinary browser", [], ["error"]],
] as const)("in %s the log sends %j and shows %j", async (environment, toCore, shown) => {
  if (environment !== "an ordinary browser") await startPage(environment);
  const { logger } = await import("./logger");
  const levels = ["info", "warn", "error", "debug"] as const;
  for (const level of levels) logger[level]("Page: text", 7);
  expect(sent).toEqual(
    toCore.map((level) => [`logger.${level}`, [{ source: "frontend" }, "Page: text", 7]]),
  );
  const seen = levels.filter((level) => vi.mocked(console[level]).mock.calls.length > 0);
  expect(seen).toEqual(shown);
});

test("no secret leaves the page by the log", async () => {
  await startPage("production");
  const { logger } = await import("./logger");
  const details = { accessToken: "a", refresh_token: "b", panNumber: "c", companyName: "d" };
  logger.error("Page: failed", details);
  // The arguments are the source, the text and the details, hence index 2. companyName contains
  // the letters "pan" too and must stay readable, unlike panNumber.
  expect(sent[0]?.[1][2]).toEqual({
    accessToken: "[REDACTED]",
    refresh_token: "[REDACTED]",
    panNumber: "[REDACTED]",
    companyName: "d",
  });
  // Redaction has to work on a copy, because the page goes on using the object it logged.
  expect(details.accessToken).toBe("a");
});

test("a failed call turns into its service's answer", async () => {
  await startPage("production");
  const { credentialService } = await import("./credential-service");
  const { documentsService } = await import("../papers/documents-service");
  request = () => Promise.reject(new Error("The vault is locked"));
  const locked = { success: false, error: "The vault is locked" };
  expect(await credentialService.delete(1)).toEqual(locked);
  expect(await documentsService.createFolder("Tax")).toEqual(locked);
  await expect(credentialService.list()).rejects.toThrow("The vault is locked");
  // list is logged as well, although its caller gets the error itself.
  expect(sent.map(([, args]) => args[1])).toEqual([
    "CredentialService: delete failed",
    "DocumentsApiService: createFolder failed",
    "CredentialService: list failed",
  ]);

  request = () => Promise.reject("no error object");
  expect(await credentialService.delete(1)).toEqual({
    success: false,
    error: "Failed to delete credential",
  });
});

test("passes answers on unchanged, refused changes too", async () => {
  await startPage("production");
  const { documentsService } = await import("../papers/documents-service");
  const asked: unknown[] = [];
  // An answer that arrives is no failure, whatever it says, so nothing is logged.
  request = async (name, args) => {
    asked.push([name, ...args]);
    return { blocked: true };
  };
  expect(await documentsService.renameFolder(3, "Tax")).toMatchObject({ blocked: true });
  expect(asked).toEqual([["documentFolder.rename", 3, "Tax"]]);
  expect(sent).toEqual([]);
});

test("outside the application the pages still have something to draw", async () => {
  const { credentialService } = await import("./credential-service");
  const readers = await import("./readers");
  expect(await credentialService.getById(1)).toBeUndefined();
  expect(await credentialService.delete(1)).toEqual({
    success: false,
    error: "Not available outside desktop app.",
  });
  expect(await readers.getAppVersion()).toBe("0.0.0");
  expect(await readers.getDbSchemaVersion()).toBeNull();
  expect(await readers.updateService.checkForUpdates()).toMatchObject({ success: false });
});
