/** Where the vault's document files lie. A stored name can never lead out of their folder. */
import { join } from "node:path";
import { PathManager } from "../../app/paths";

export function isSafeFileName(name: string): boolean {
  return name !== "" && name !== "." && name !== ".." && !/[\\/\0]/.test(name);
}

/** Null for a name that isn't that of a vault file. */
export function documentFilePath(localPath: string | null): string | null {
  const name = localPath?.trim() ?? "";
  return isSafeFileName(name) ? join(PathManager.getInstance().getDocumentsDir(), name) : null;
}
