import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * Where Vite finds the files of a folder. It takes a "#" for the end of a file's name, so it gets
 * a link without one, for as long as this process runs. Its `preserveSymlinks` has to be on.
 * @param {string} folder
 */
export function viteFolder(folder) {
  if (!folder.includes("#")) return folder;
  const place = mkdtempSync(join(tmpdir(), "zelvanti-build-"));
  process.on("exit", () => rmSync(place, { recursive: true, force: true }));
  const link = join(place, "project");
  symlinkSync(folder, link, "junction");
  return link;
}
