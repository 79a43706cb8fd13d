/** What the user feels while a vault of 100 MB goes to Google, and while newer data comes from there. */
import { fork } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { statSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { ConfigService } from "../../core/app/config";
import { type OAuthTokenSet, OSKeystoreService } from "../../core/keys/key-ring-store";
import { SessionManager } from "../../core/keys/session";
import { useTestPlatform } from "../../core/platform/test-platform";
import { DatabaseService } from "../../core/store/database";
import { EmailRepository } from "../../core/store/email-accounts";
import { openTestVault } from "../../core/store/test-vault";
import { BackgroundTaskManager } from "../../core/sync/background-task-manager";
import { VaultSyncService } from "../../core/sync/freshness/vault-sync";
import { startGoogleDouble } from "../../standins/google/google-double";
import { type Measurement, median } from "../measurement";
import { fill } from "./store";

/**
 * Both the master email in the vault and the stored tokens go by this address, so the two must
 * stay the same.
 */
const OWNER = "asha@example.com";
/** About 100 MB. */
const TRANSACTIONS = 620_000;
/**
 * Every round forks a new process and starts a new double, so memory and connections of one round
 * don't carry over into the next.
 */
const ROUNDS = 5;
/**
 * The quiet core is asked for pages during this time, which gives the figure that the other two
 * are divided by.
 */
const QUIET_MS = 4000;
/**
 * The wait before each request, and also the moment from which its delay is counted.
 */
const PAUSE_MS = 5;
/** What a page shows of a large account; it takes a few milliseconds. */
const PAGE = "SELECT * FROM mutual_fund_transactions WHERE folio_id = 1 LIMIT 1000";

/**
 * Goes to the forked process as a JSON message, so the key travels as hex text and becomes a
 * Buffer again over there.
 */
interface Beginning {
  folder: string;
  key: string;
  tokens: OAuthTokenSet;
}

/**
 * Filled by feel() in milliseconds and bytes. Before it is sent to the parent, slowest is turned
 * into a ratio, while growth stays in bytes.
 */
interface Felt {
  /** How long the slowest request meanwhile took, in the end against that of a quiet core. */
  slowest: number;
  /** By how many bytes the process grew. */
  growth: number;
}

/**
 * Fills one vault, then lets a new process back it up and take it over in every round. The work is
 * measured in that process; this one only collects the answers and takes their medians.
 */
export async function measure(): Promise<Measurement[]> {
  const { platform, database, key } = await openTestVault();
  fill(database.getDatabase(), TRANSACTIONS);
  new EmailRepository().createMasterEmail(OWNER, "Asha Sharma", "gmail");
  // Closed before the file's size is read and before another process opens the same file.
  database.close();
  const { size } = statSync(database.getDatabasePath());

  const backups: Felt[] = [];
  const takeOvers: Felt[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const google = await startGoogleDouble();
    // Starts the script that is running now once more, with a flag. The double's settings reach
    // the core through its environment.
    const core = fork(process.argv[1] as string, ["--backing-up"], {
      env: { ...process.env, ...google.settings() },
    });
    const beginning: Beginning = {
      folder: platform.application.folders.userData,
      key: key.toString("hex"),
      tokens: google.tokensFor(OWNER),
    };
    core.send(beginning);
    // once() answers with an array of the event's arguments. The outer brackets take the message
    // from it, the inner ones the pair of figures inside the message.
    const [[backup, takeOver]] = (await once(core, "message")) as [[Felt, Felt]];
    backups.push(backup);
    takeOvers.push(takeOver);
    await google.close();
  }
  database.deleteDatabase();
  // slowest comes as a ratio already, but growth is in bytes and is divided by the vault's size
  // here: 250 MB more for a file of 100 MB gives 2.5, which is within the aim of 3.
  const figures = (what: string, felt: Felt[]): Measurement[] => [
    {
      name: `slowest request during ${what} of 100 MB / of a quiet core`,
      ratio: median(felt.map(({ slowest }) => slowest)),
      aim: 4,
    },
    {
      name: `memory for ${what} of 100 MB / the vault`,
      ratio: median(felt.map(({ growth }) => growth)) / size,
      aim: 3,
    },
  ];
  return [...figures("a backup", backups), ...figures("a take-over", takeOvers)];
}

/** The core that is measured, in a process of its own. */
export async function backUpLargeVault(): Promise<void> {
  const [{ folder, key, tokens }] = (await once(process, "message")) as [Beginning];
  // The parent's folder, so that the database opened below is the one filled there.
  const platform = useTestPlatform({ folder });
  const tasks = BackgroundTaskManager.getInstance();
  tasks.onAppStartup();
  tasks.setMainWindow(platform.window);
  ConfigService.getInstance().setSalt("ab".repeat(32));
  const databaseKey = Buffer.from(key, "hex");
  const database = DatabaseService.getInstance();
  await database.openDatabase(databaseKey);
  const session = SessionManager.getInstance();
  session.createSession();
  session.setDatabaseKey(databaseKey);
  // New keys in every round are enough, because the take-over reads what the same process has just
  // backed up.
  session.setOAuthKey(randomBytes(32));
  session.setBackupKeys(randomBytes(32), randomBytes(60));
  await OSKeystoreService.getInstance().storeEncryptedOAuthData(OWNER, tokens);
  // A vault that can't be changed ends the run here, before a figure is taken.
  if (!(await tasks.ensureAppModeReady())) throw new Error("The vault can't be changed");

  // The first one still has to read the file.
  await askForPage();
  // The same requests while the work is nothing but sleep. This must come before the division at
  // the end, and after the first request, whose reading of the file would make the quiet core look
  // slow.
  const quiet = await feel(() => sleep(QUIET_MS));
  // A backup that fails early would look quick, so anything but success ends the run.
  const backup = await feel(async () => {
    const [result] = await tasks.runBackupSync();
    if (result?.status !== "success") throw new Error(`No backup: ${result?.message}`);
  });
  // Makes the copy just uploaded the newer one. If it carries version 7, the vault here falls back
  // to 6, and ensureFresh() has something to download. The check of the status below proves that
  // it did.
  database.getDatabase().exec("UPDATE db_version SET current_version = current_version - 1");
  const takeOver = await feel(async () => {
    const answer = await VaultSyncService.getInstance().ensureFresh();
    if (!answer.success || answer.status !== "downloadedFromCloud") throw new Error("No take-over");
  });
  // With 40 ms during the backup and 10 ms in the quiet core, slowest becomes 4.
  for (const felt of [backup, takeOver]) felt.slowest /= quiet.slowest;
  // Leaves only in the callback, once the message is out; an earlier exit could lose it.
  process.send?.([backup, takeOver], () => process.exit());
}

/**
 * Starts the work without waiting for it and asks for one page after another until it has ended.
 * Only the worst time and the highest memory are kept. At least one request is made, however short
 * the work.
 */
async function feel(work: () => Promise<void>): Promise<Felt> {
  const before = process.memoryUsage.rss();
  const felt = { slowest: 0, growth: 0 };
  let isDone = false;
  // Set on success and on failure alike, since nothing else stops the loop below.
  const done = work().finally(() => {
    isDone = true;
  });
  while (!isDone) {
    const { time, memory } = await askForPage();
    felt.slowest = Math.max(felt.slowest, time);
    felt.growth = Math.max(felt.growth, memory - before);
  }
  await done;
  return felt;
}

/** As it comes in from the window: while the core is busy, it waits for its turn. */
async function askForPage(): Promise<{ time: number; memory: number }> {
  // Time counts from when the timer should have fired, so that a blocked event loop shows. Asked
  // at 0, due at 5, blocked until 45 and answered at 48 ms makes 43, where timing the query alone
  // would say 3.
  const due = performance.now() + PAUSE_MS;
  await sleep(PAUSE_MS);
  DatabaseService.getInstance().getDatabase().prepare(PAGE).all();
  return { time: performance.now() - due, memory: process.memoryUsage.rss() };
}
