/**
 * Under which name the system keeps this vault's keys; empty for none. The configuration has it, and a
 * file beside the database has it too: an earlier version of the application, started once, drops from
 * the configuration what it doesn't know, and a damaged one may lose it. The keys would never be found.
 */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomic } from "../app/atomic-write";
import { ConfigService } from "../app/config";
import { PathManager } from "../app/paths";

/** Every vault from before there were names has the ring without one. */
export function ringName(): string {
  return ConfigService.getInstance().getKeyRing() ?? readSpareName();
}

export function nameRing(name: string): void {
  if (name) writeFileAtomic(sparePath(), name);
  else forgetSpareName();
  ConfigService.getInstance().setKeyRing(name);
}

/** Once the ring is gone. The configuration is reset by whoever removes the vault. */
export function forgetSpareName(): void {
  rmSync(sparePath(), { force: true });
}

function readSpareName(): string {
  return existsSync(sparePath()) ? readFileSync(sparePath(), "utf8").trim() : "";
}

function sparePath(): string {
  return join(PathManager.getInstance().getVaultRoot(), "key-ring-name");
}
