import { tmpdir } from "node:os";
import { basename } from "node:path";
import { afterEach, beforeEach, expect, vi } from "vitest";
import { systemFiles } from "./files";
import { playSystem, testWithShell as test } from "./test-played-system";

const actAs = (user: number) => vi.spyOn(process, "getuid").mockReturnValue(user);

beforeEach(() => void actAs(1000));
afterEach(() => vi.useRealTimers());

const LINK = "https://accounts.example.com/auth?scope=a%20b&state=1&x=%22";

test.each([
  // Takes an address with a query only as one argument and without quotes around it.
  ["win32", "rundll32.exe", ["url.dll,FileProtocolHandler", LINK]],
  ["darwin", "open", [LINK]],
  ["linux", "xdg-open", [LINK]],
] as const)("a link on %s opens by %s", async (system, program, args) => {
  const { requests } = playSystem(system, { [program]: "exit 0" });
  await systemFiles.openLink(LINK);
  expect(requests()).toEqual([[program, ...args]]);
});

test("a mail link with a name in it needs no quotes on Windows", async () => {
  const { requests } = playSystem("win32", { "rundll32.exe": "exit 0" });
  await systemFiles.openLink('mailto:"Asha Rao"<asha@example.com>');
  expect(requests()[0]?.at(-1)).toBe("mailto:%22Asha%20Rao%22<asha@example.com>");
});

test.each([
  ["darwin", "open", "exit 1"],
  ["linux", "xdg-open", "exit 3"],
] as const)("what %s can't open isn't reported as opened", async (system, program, script) => {
  playSystem(system, { [program]: script });
  await expect(systemFiles.openLink(LINK)).rejects.toThrow("could not open it");
  expect(await systemFiles.openFolder(tmpdir())).toContain("could not open it");
});

test.each([
  ["root", 0, LINK, true],
  ["anybody else", 1000, LINK, false],
  ["root, but not for mail", 0, "mailto:asha@example.com", false],
])("a browser that refuses %s is told to run", async (_name, user, url, isTold) => {
  vi.stubEnv("ZELVANTI_BROWSER", "");
  actAs(user);
  const { requests } = playSystem("linux", { "xdg-open": "exit 4", chromium: "exit 0" });
  const failure = await systemFiles.openLink(url).catch((error: Error) => error);
  expect(failure === undefined).toBe(isTold);
  const told = ["chromium", "--no-sandbox", url];
  expect(requests()).toEqual([["xdg-open", url], ...(isTold ? [told] : [])]);
});

test("a name from another system is suggested in a form that this one takes", async () => {
  const { requests } = playSystem("linux", { zenity: "echo /tmp/copy.pdf" });
  const suggest = async (suggestedName: string) => {
    expect(await systemFiles.askWhereToSave({ title: "Save", suggestedName })).toBe(
      "/tmp/copy.pdf",
    );
    expect(requests().at(-1)).toContain("--confirm-overwrite");
    return basename(requests().at(-1)?.at(-1) ?? "");
  };
  expect(await suggest('../"Deed": final?\t🏠.pdf')).toBe("..--Deed-- final--🏠.pdf");
  // 255 letters are a name on Windows and macOS, and three times too many bytes here.
  const short = await suggest(`${"विलेख ".repeat(42)}.pdf`);
  expect(short).toMatch(/^विलेख विलेख .+ विलेख \.pdf$/);
  expect(Buffer.byteLength(short)).toBeLessThan(255);
});

test.each([
  ["darwin", "osascript", "echo 'execution error: User cancelled. (-128)' >&2; exit 1", false],
  ["darwin", "osascript", "echo 'execution error: Not allowed. (-1743)' >&2; exit 1", true],
  ["win32", "powershell.exe", "exit 0", false],
  ["win32", "powershell.exe", "exit 1", true],
  ["linux", "zenity", "exit 1", false],
] as const)("on %s a save dialog (%s: %s) has failed: %s", async (...row) => {
  const [system, program, script, hasFailed] = row;
  playSystem(system, { [program]: script });
  const asked = systemFiles.askWhereToSave({ title: "Save", suggestedName: "PAN 4821.pdf" });
  const outcome = await asked.catch((error: Error) => error.message);
  // The log gets these words, and nobody's numbers.
  if (hasFailed) expect(outcome).toMatch(/^The save dialog could not be opened \([^ ]+: 1\)\.$/);
  else expect(outcome).toBe(null);
});

test("a save dialog goes with the application", async () => {
  const earlier = process.listeners("exit");
  playSystem("linux", { zenity: "echo /tmp/copy.pdf; exec sleep 60" });
  const asked = systemFiles.askWhereToSave({ title: "Save", suggestedName: "copy.pdf" });
  const atEnd = () => process.listeners("exit").filter((listener) => !earlier.includes(listener));
  for (const listener of atEnd()) listener(0);
  expect(await asked).toBe(null);
  expect(atEnd()).toEqual([]);
});

test("the Explorer's exit status counts for nothing, a folder that isn't there does", async () => {
  const { requests } = playSystem("win32", { "explorer.exe": "exit 1" });
  expect(await systemFiles.openFolder(tmpdir())).toBe("");
  expect(await systemFiles.openFolder("/nowhere")).toContain("no longer there");
  expect(requests()).toEqual([["explorer.exe", tmpdir()]]);
});

test("an opener that turns into the browser itself keeps nobody waiting", async () => {
  vi.useFakeTimers();
  const { requests } = playSystem("linux", {
    "xdg-open": `printf '%s\\n' $$ "" >> "$REQUESTS"; exec sleep 600`,
  });
  const opened = systemFiles.openLink(LINK);
  await expect.poll(requests).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(5000);
  await opened;
  const browser = Number(requests()[1]?.[0]);
  expect(process.kill(browser, "SIGKILL")).toBe(true);
});
