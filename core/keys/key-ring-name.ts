/**
 * Under which name the system keeps this vault's keys; empty for none. The configuration has it, and a
 * file beside the database has it too: an earlier version of the application, started once, drops from
 * the configuration what it doesn't know, and a damaged one may lose it. The keys would never be found.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomic } from "../app/atomic-write";
import { ConfigService } from "../app/config";
import { PathManager } from "../app/paths";
import { deleteFile } from "../platform/rename.mjs";

/** Set while a vault is taken over or given up: the configuration tells of another one then, or of none. */
let ringAtHand: string | null = null;

/** Every vault from before there were names has the ring without one. */
export function ringName(): string {
  return settledRingName() ?? readSpareName();
}

/** Null while no vault here has chosen its ring. */
export function settledRingName(): string | null {
  return ringAtHand ?? ConfigService.getInstance().getKeyRing();
}

/** Meanwhile all keys are read from this ring and written to it, whatever the configuration says. */
export async function withRing<Answer>(name: string, work: () => Promise<Answer>): Promise<Answer> {
  ringAtHand = name;
  try {
    return await work();
  } finally {
    ringAtHand = null;
  }
}

export function nameRing(name: string): void {
  keepSpareName(name);
  ConfigService.getInstance().setKeyRing(name);
}

export function keepSpareName(name: string): void {
  if (name) writeFileAtomic(sparePath(), name);
  else forgetSpareName();
}

/** Once the ring is gone. The configuration is reset by whoever removes the vault. */
export function forgetSpareName(): void {
  deleteFile(sparePath());
}

export function readSpareName(): string {
  return existsSync(sparePath()) ? readFileSync(sparePath(), "utf8").trim() : "";
}

function sparePath(): string {
  return join(PathManager.getInstance().getVaultRoot(), "key-ring-name");
}
