/** Plays a program, such as a virus scanner, that has a file open when it should get another name. */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { onTestFinished } from "vitest";

/** Asks about each one, counted from 1, whether the system refuses it. */
export function refuseRenames(
  code: string,
  isRefused: (number: number, from: string) => boolean,
): void {
  const { renameSync } = fs;
  let number = 0;
  fs.renameSync = (from, to) => {
    if (isRefused(++number, String(from)))
      throw Object.assign(new Error(`${code}: rename`), { code });
    renameSync(from, to);
  };
  syncBuiltinESMExports();
  onTestFinished(() => {
    fs.renameSync = renameSync;
    syncBuiltinESMExports();
  });
}
