/** What the user feels of a backup: a vault of 100 MB goes to Google while pages are looked at. */
import { fork } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { statSync } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";
import { ConfigService } from "../../core/app/config";
import { useTestPlatform } from "../../core/platform/test-platform";
import { OSKeystoreService } from "../../core/security/key-ring-store";
import { SessionManager } from "../../core/security/session";
import { DatabaseService } from "../../core/store/database";
import { openTestVault } from "../../core/store/test-vault";
import { BackgroundTaskManager } from "../../core/sync/background-task-manager";
import { EmailRepository } from "../../core/sync/google/email-accounts";
import type { OAuthTokenSet } from "../../core/sync/google/google-auth";
import { startGoogleDouble } from "../../standins/google/google-double";
import { type Measurement, median } from "../measurement";
import { fill } from "./store";

const OWNER = "asha@example.com";
/** About 100 MB. */
const TRANSACTIONS = 620_000;
const ROUNDS = 5;
const QUIET_REQUESTS = 500;
/** What a page shows of a large account; it takes a few milliseconds. */
const PAGE = "SELECT * FROM mutual_fund_transactions WHERE folio_id = 1 LIMIT 1000";

interface Beginning {
  folder: string;
  key: string;
  tokens: OAuthTokenSet;
}

interface Felt {
  /** The slowest request while the backup ran, against the middle one of a quiet core. */
  slowest: number;
  /** By how many bytes the process grew. */
  growth: number;
}

export async function measure(): Promise<Measurement[]> {
  const { platform, database, key } = await openTestVault();
  fill(database.getDatabase(), TRANSACTIONS);
  new EmailRepository().createMasterEmail(OWNER, "Asha Sharma", "gmail");
  database.close();
  const { size } = statSync(database.getDatabasePath());
  const { folder } = { folder: platform.application.folders.userData };

  const felt: Felt[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const google = await startGoogleDouble();
    const core = fork(process.argv[1] as string, ["--backing-up"], {
      env: { ...process.env, ...google.settings() },
    });
    core.send({ folder, key: key.toString("hex"), tokens: google.tokensFor(OWNER) });
    const [answer] = await once(core, "message");
    felt.push(answer);
    await google.close();
  }
  database.deleteDatabase();
  return [
    {
      name: "slowest request during a backup of 100 MB / one of a quiet core",
      ratio: median(felt.map(({ slowest }) => slowest)),
      aim: 10,
    },
    {
      name: "memory for a backup of 100 MB / the vault",
      ratio: median(felt.map(({ growth }) => growth)) / size,
      aim: 3,
    },
  ];
}

/** The core that is measured, in a process of its own. */
export async function backUpLargeVault(): Promise<void> {
  const [{ folder, key, tokens }] = (await once(process, "message")) as [Beginning];
  const platform = useTestPlatform({ folder });
  const tasks = BackgroundTaskManager.getInstance();
  tasks.onAppStartup();
  tasks.setMainWindow(platform.window);
  ConfigService.getInstance().setSalt("ab".repeat(32));
  const databaseKey = Buffer.from(key, "hex");
  await DatabaseService.getInstance().openDatabase(databaseKey);
  const session = SessionManager.getInstance();
  session.createSession();
  session.setDatabaseKey(databaseKey);
  session.setOAuthKey(randomBytes(32));
  session.setBackupKeys(randomBytes(32), randomBytes(60));
  await OSKeystoreService.getInstance().storeEncryptedOAuthData(OWNER, tokens);
  if (!(await tasks.ensureAppModeReady())) throw new Error("The vault can't be changed");

  const page = DatabaseService.getInstance().getDatabase().prepare(PAGE);
  /** As it comes in from the window: while the core is busy, it waits for its turn. */
  const timeOfRequest = async () => {
    const begun = performance.now();
    await nextTurn();
    page.all();
    return performance.now() - begun;
  };
  const quiet: number[] = [];
  while (quiet.length < QUIET_REQUESTS) quiet.push(await timeOfRequest());

  const memory = peakMemory();
  let slowest = 0;
  let isDone = false;
  const backup = tasks.runBackupSync().finally(() => {
    isDone = true;
  });
  while (!isDone) slowest = Math.max(slowest, await timeOfRequest());
  const [result] = await backup;
  if (result?.status !== "success") throw new Error(`No backup: ${result?.message}`);
  const felt: Felt = { slowest: slowest / median(quiet), growth: peakMemory() - memory };
  if (process.env.TELL) console.log({ slowest, quiet: median(quiet), quietMax: Math.max(...quiet), ...felt });
  process.send?.(felt, () => process.exit());
}

const peakMemory = () => process.resourceUsage().maxRSS * 1024;
