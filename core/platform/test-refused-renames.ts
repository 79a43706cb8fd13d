/** Plays a program, such as a virus scanner, that has a file open when it should get another name, or go. */
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { onTestFinished } from "vitest";

/** Asks about each one, counted from 1, whether the system refuses it. */
type IsRefused = (number: number, path: string) => boolean;

export const refuseRenames = (code: string, isRefused: IsRefused) =>
  refuse("renameSync", code, isRefused);

export const refuseDeletes = (code: string, isRefused: IsRefused) =>
  refuse("unlinkSync", code, isRefused);

function refuse(name: "renameSync" | "unlinkSync", code: string, isRefused: IsRefused): void {
  const work = fs[name] as (path: fs.PathLike, ...more: unknown[]) => void;
  let number = 0;
  const replaceBy = (other: typeof work) => {
    Object.assign(fs, { [name]: other });
    syncBuiltinESMExports();
  };
  replaceBy((path, ...more) => {
    if (isRefused(++number, String(path)))
      throw Object.assign(new Error(`${code}: ${name}`), { code });
    work(path, ...more);
  });
  onTestFinished(() => replaceBy(work));
}
