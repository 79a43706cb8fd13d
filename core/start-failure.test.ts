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
  [
    Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" }),
    "Your disk is full. Free up some space and try again.",
  ],
  [new Error("Please install a browser."), "Please install a browser."],
])("%s", (error, sentence) => {
  expect(whyNotStarted(error)).toBe(sentence);
});
