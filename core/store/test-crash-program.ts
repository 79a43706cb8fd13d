/**
 * Works on a vault without end, by the store's own code, until the crash tests kill it. It reports
 * each finished step on its standard output; what it has reported must never be lost.
 */
import { copyFileSync, renameSync, writeSync } from "node:fs";
import { PathManager } from "../app/paths";
import { useTestPlatform } from "../platform/test-platform";
import { DatabaseService } from "./database";

const [task, folder, keyText] = process.argv.slice(-3) as [keyof typeof tasks, string, string];
const key = Buffer.from(keyText, "hex");
const service = DatabaseService.getInstance();

const tasks = {
  /** Three rows at a time, in one transaction. */
  async writes(): Promise<void> {
    await service.openDatabase(key);
    for (let step = 1; ; step++) {
      addPhones([`${step}a`, `${step}b`, `${step}c`]);
      report(step);
    }
  },

  /** Opens a fresh copy of an old vault again and again, which brings each up to date. */
  async migrations(): Promise<void> {
    const live = service.getDatabasePath();
    for (let step = 1; ; step++) {
      copyFileSync(`${live}.old`, `${live}.copy`);
      renameSync(`${live}.copy`, live);
      report(step);
      await service.openDatabase(key);
      service.close();
    }
  },

  /** Writes a record, then puts a copy from the cloud in the database's place. */
  async swaps(): Promise<void> {
    const staging = PathManager.getInstance().getVaultCloudStagingDbPath();
    for (let step = 1; ; step++) {
      await service.openDatabase(key, undefined, { deferSchema: true });
      addPhones([`${step}`]);
      report(step);
      copyFileSync(`${service.getDatabasePath()}.cloud`, staging);
      const result = service.replaceLocalDbFromCloud(staging);
      if (!result.ok) throw new Error(result.message);
    }
  },
};

function addPhones(phones: string[]): void {
  const db = service.getDatabase();
  const add = db.prepare("INSERT INTO phones (phone) VALUES (?)");
  db.transaction(() => {
    for (const phone of phones) add.run(phone);
  })();
}

function report(step: number): void {
  writeSync(1, `${step}\n`);
}

useTestPlatform({ folder });
await tasks[task]();
