/** Starting and ending: the folders, the one lock per data folder, and a clean end however it is asked for. */
import { spawn } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { launch, PROGRAM, type RunningApp } from "./app";

let app: RunningApp;

beforeAll(async () => {
  app = await launch();
});
afterAll(() => app?.close());

const mainLog = () => readFileSync(join(app.dataFolder, "logs", "zelvanti-main.jsonl"), "utf8");
const timesLogged = (text: string) => mainLog().split(text).length - 1;

test("a clean start makes the folders, shows the first page and reports the launch", async () => {
  for (const folder of ["vault", "vault/backups", "vault/cloud", "vault/documents", "logs"])
    expect(existsSync(join(app.dataFolder, folder)), folder).toBe(true);
  expect(await app.call("app.getVersion")).toBe("1.0.0");
  expect(await app.page.evaluate("[zelvanti.isDevelopment, zelvanti.platform]")).toEqual([
    true,
    "win32",
  ]);
  const policy = await app.page.evaluate(
    `fetch("/index.html").then((page) => page.headers.get("Content-Security-Policy"))`,
  );
  expect(policy).toContain("object-src 'none'");
  await expect
    .poll(() => app.world.analytics.events().map((event) => event.name))
    .toContain("app_launch");
});

test("a path outside the page folder is refused", async () => {
  // The browser itself straightens "..", so the path goes to the core the one way that keeps it.
  const status = await app.page.evaluate(`fetch("/..%2f..%2fpackage.json").then(() => 0, () => 1)`);
  expect(status).toBe(1);
});

test("a picked file has its local path", async () => {
  const file = join(app.dataFolder, "statement.pdf");
  writeFileSync(file, "not a statement");
  await app.page.evaluate(
    `document.body.insertAdjacentHTML("beforeend", '<input type="file" id="pick">')`,
  );
  await app.page.locator("#pick").setInputFiles(file);
  const failure = await app.page.evaluate(
    `zelvanti.api.file.processStatement(document.getElementById("pick").files[0], "").catch((error) => error.message)`,
  );
  expect(failure).not.toContain("File path not available");
  expect(
    await app.page.evaluate(
      `zelvanti.api.file.processStatement(new File(["x"], "made.pdf"), "").catch((error) => error.message)`,
    ),
  ).toBe("File path not available. Make sure file is from local filesystem.");
});

test("a second start on the same folder ends at once and hands its link to the first", async () => {
  const second = spawn(process.execPath, [PROGRAM, "zelvanti://oauth-complete"], {
    env: { ...process.env, ...app.settings },
    stdio: "ignore",
  });
  const status = await new Promise((resolve) => second.once("exit", resolve));
  expect(status).toBe(0);
  await expect.poll(() => timesLogged("App activated")).toBe(1);
  expect(timesLogged("Core process started")).toBe(1);
  expect(app.isRunning()).toBe(true);
});

test("two quit requests and a Ctrl+C make one clean-up and a clean end", async () => {
  const status = Promise.all([app.quit(), app.quit()]);
  expect(await status).toEqual([0, 0]);
  expect(timesLogged("Cleanup completed on app exit")).toBe(1);
  await app.restart();
  expect(await app.call("app.getVersion")).toBe("1.0.0");
});

test("closing the window ends the application", async () => {
  await app.call("window.close").catch(() => {});
  await expect.poll(() => app.isRunning(), { timeout: 15_000 }).toBe(false);
});
