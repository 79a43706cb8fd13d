/** A fresh, open vault with a data folder of its own, for tests and measurements of the core. */
import { randomBytes } from "node:crypto";
import { PathManager } from "../app/paths";
import {
  type TestPlatform,
  type TestPlatformOptions,
  useTestPlatform,
} from "../platform/test-platform";
import { DatabaseService } from "./database";

export interface TestVault {
  platform: TestPlatform;
  /** The key of the open database. */
  key: Buffer;
  database: DatabaseService;
}

export async function openTestVault(options: TestPlatformOptions = {}): Promise<TestVault> {
  const database = DatabaseService.getInstance();
  database.close();
  const platform = useTestPlatform(options);
  PathManager.getInstance().ensureDirectories();
  const key = randomBytes(32);
  await database.createDatabase(key, PathManager.getInstance().getDatabasePath());
  return { platform, key, database };
}
