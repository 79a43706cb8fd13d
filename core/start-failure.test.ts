import { expect, test } from "vitest";
import { whyNotStarted } from "./start-failure";

const systemError = (code: string, syscall: string, path: string) =>
  Object.assign(new Error(`${code}: ${syscall} '${path}'`), { code, syscall, path });

test.each([
  [
    systemError("EACCES", "mkdir", "/data/zelvanti"),
    "It can't use the folder /data/zelvanti: your user isn't allowed to write there.",
  ],
  [
    systemError("EROFS", "open", "/data/zelvanti/trial-1.tmp"),
    "It can't use the folder /data/zelvanti: the disk is read-only.",
  ],
  [new Error("Please install a browser."), "Please install a browser."],
])("%s", (error, sentence) => {
  expect(whyNotStarted(error)).toBe(sentence);
});
