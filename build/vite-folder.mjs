import { mkdtempSync, rmdirSync, symlinkSync, unlinkSync } from "node:fs";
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
  const link = join(place, "project");
  symlinkSync(folder, link, "junction");
  process.on("exit", () => {
    // Neither can take anything behind the link with it.
    unlinkSync(link);
    rmdirSync(place);
  });
  return link;
}
