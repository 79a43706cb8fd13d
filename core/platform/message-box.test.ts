import { expect, test, vi } from "vitest";
import { showMessageBox } from "./message-box";
import { playSystem, testWithShell } from "./test-played-system";

testWithShell.each([
  ["darwin", "osascript"],
  ["win32", "powershell.exe"],
  ["linux", "zenity"],
] as const)("on %s the sentence reaches %s whole", async (system, program) => {
  const { requests } = playSystem(system, {
    [program]: `printf '%s\\n' "$ZELVANTI_TITLE" "$ZELVANTI_TEXT" >> "$REQUESTS"`,
  });
  const text = `It can't use "/Users/Asha & Co/$HOME": no`;
  await showMessageBox("Zelvanti can't start", text);
  expect(requests().flat().join("\n")).toContain(text);
});

test("where there is no such program nothing fails", async () => {
  vi.stubEnv("PATH", "");
  await showMessageBox("Zelvanti can't start", "Nobody sees this");
});
