import { chmodSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { showMessageBox } from "./message-box";

afterEach(() => vi.unstubAllEnvs());

/** Each system's program is played by one that takes down what it gets. */
test.skipIf(process.platform === "win32").each([
  ["darwin", "osascript"],
  ["win32", "powershell.exe"],
  ["linux", "zenity"],
])("on %s the sentence reaches %s whole", async (system, program) => {
  const folder = mkdtempSync(join(tmpdir(), "zelvanti-test-"));
  const record = join(folder, "record");
  const script = `#!/bin/sh\nprintf '%s\\n' "$@" "$ZELVANTI_TITLE" "$ZELVANTI_TEXT" > '${record}'\n`;
  writeFileSync(join(folder, program), script);
  chmodSync(join(folder, program), 0o755);
  vi.stubEnv("PATH", `${folder}${delimiter}${process.env.PATH}`);
  const real = process.platform;
  Object.defineProperty(process, "platform", { value: system });
  const text = `It can't use "/Users/Asha & Co/$HOME": no`;
  await showMessageBox("Zelvanti can't start", text).finally(() =>
    Object.defineProperty(process, "platform", { value: real }),
  );
  expect(readFileSync(record, "utf8")).toContain(text);
});

test("where there is no such program nothing fails", async () => {
  vi.stubEnv("PATH", "");
  await showMessageBox("Zelvanti can't start", "Nobody sees this");
});
