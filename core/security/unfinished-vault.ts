/**
 * A mark beside the database tells a vault that is still being made, taken over or given up from one
 * in use: only the former may ever be deleted. It holds until the configuration has a password.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { basename, dirname } from "node:path";
import { writeJsonAtomic } from "../app/atomic-write";
import { ConfigService } from "../app/config";
import { logger } from "../app/log";
import { deleteFile } from "../platform/rename.mjs";
import { DatabaseService } from "../store/database";

interface Mark {
  /** The one database that it is about; without it, whichever lies there. */
  database?: string | null;
  /** Copies of damaged configurations that were there already. */
  damagedConfigs?: number;
}

let lastWork: Promise<unknown> = Promise.resolve();

/** For whoever makes, takes over or gives up a vault: two at once would write each other's keys. */
export function oneVaultAtATime<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const answer = lastWork.then(work);
  lastWork = answer.catch(() => {});
  return answer;
}

/** One that people sign in to, or are about to: it must never be replaced. */
export function isVaultInUse(): boolean {
  const config = ConfigService.getInstance();
  return config.isPasswordSetupComplete() || config.isOnboardingComplete();
}

export function isPlaceFree(): boolean {
  return !DatabaseService.getInstance().isOpen() && !existsSync(databasePath());
}

/** Until it is swapped in, a database that is taken over has an older vault in its place: name it. */
export function markVaultAsUnfinished(database?: string | null): void {
  const mark: Mark = { database, damagedConfigs: countDamagedConfigs() };
  writeJsonAtomic(markPath(), { about: "Without a password set up, this vault may go.", ...mark });
}

export function removeMark(): void {
  deleteFile(markPath());
}

/** At every start and when a set-up ends: once the password is set up, the vault is in use. */
export function keepFinishedVault(): void {
  try {
    if (ConfigService.getInstance().isPasswordSetupComplete()) removeMark();
  } catch (error) {
    logger.warn(
      "The mark of an unfinished vault could not be removed, the next start tries",
      error,
    );
  }
}

/** Deletes what an interrupted attempt left, and nothing else. */
export function removeUnfinishedVault(): void {
  const database = DatabaseService.getInstance();
  if (database.isOpen() || !existsSync(markPath())) return;
  const mark = readMark();
  if (ConfigService.getInstance().isPasswordSetupComplete() || !saysNoPassword(mark)) return;
  if (mark.database && mark.database !== database.getFileIdentity()) return;
  logger.info("Removing a vault that was never finished, or given up");
  database.deleteDatabaseFilesIfExist(databasePath());
}

/** The file itself has to say it: a damaged or unreadable one may only have lost the password. */
function saysNoPassword({ damagedConfigs = 0 }: Mark): boolean {
  if (countDamagedConfigs() > damagedConfigs) return false;
  const path = ConfigService.getInstance().getConfigPath();
  if (!existsSync(path)) return true;
  try {
    return JSON.parse(readFileSync(path, "utf8")).onboarding.passwordSetup === false;
  } catch {
    return false;
  }
}

function countDamagedConfigs(): number {
  const path = ConfigService.getInstance().getConfigPath();
  const copies = `${basename(path)}.bad`;
  return readdirSync(dirname(path)).filter((name) => name.startsWith(copies)).length;
}

function readMark(): Mark {
  try {
    return JSON.parse(readFileSync(markPath(), "utf8"));
  } catch {
    // Earlier versions wrote a sentence.
    return {};
  }
}

function databasePath(): string {
  return DatabaseService.getInstance().getDatabasePath();
}

function markPath(): string {
  return `${databasePath()}.unfinished`;
}
