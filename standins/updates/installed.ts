/** What the stand-in of the installer has left for whoever started the application. */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";

/** The version as which it shall start again now; null when it was only closed. */
export function takeInstalledVersion(dataFolder: string): string | null {
  const path = join(dataFolder, "installed.json");
  if (!existsSync(path)) return null;
  const { version, startAgain } = JSON.parse(readFileSync(path, "utf8"));
  rmSync(path);
  return startAgain ? version : null;
}
