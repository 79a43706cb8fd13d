/** What tests read in the logs, to find there what belongs there and nothing else. */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { PathManager } from "./paths";

/** All of them, one after the other. */
export function loggedText(): string {
  const folder = PathManager.getInstance().getLogsDir();
  return readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), "utf8"))
    .join("");
}
