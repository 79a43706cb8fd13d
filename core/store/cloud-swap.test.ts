import {
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it } from "vitest";
import { PathManager } from "../app/paths";
import { ManualClock } from "../platform/clock";
import { configureEncryption, openFile } from "./connection";
import type { DatabaseService } from "./database";
import { openTestVault, type TestVault } from "./test-vault";

const paths = PathManager.getInstance();
let vault: TestVault;
let service: DatabaseService;

beforeEach(async () => {
  vault = await openTestVault({ clock: new ManualClock(1000) });
  service = vault.database;
  addPhone("cloud");
  const copy = service.getDatabase().prepare("VACUUM INTO ?");
  copy.run(paths.getVaultCloudStagingDbPath());
  addPhone("local");
});

const addPhone = (phone: string) =>
  service.getDatabase().prepare("INSERT INTO phones (phone) VALUES (?)").run(phone);

async function phonesIn(path: string): Promise<unknown[]> {
  service.close();
  await service.openDatabase(vault.key, path);
  return service.getDatabase().prepare("SELECT phone FROM phones ORDER BY id").pluck().all();
}

const unsentFiles = () =>
  readdirSync(paths.getVaultRoot()).filter((name) => name.includes("unsent"));
const livePath = () => paths.getDatabasePath();
const swap = (options = {}) =>
  service.replaceLocalDbFromCloud(paths.getVaultCloudStagingDbPath(), options);

describe("a successful swap", () => {
  it("keeps the replaced database beside the live one, where no later pull deletes it", async () => {
    const unsentPath = join(paths.getVaultRoot(), "zelvanti.unsent-1000.db");
    expect(swap()).toEqual({ ok: true, unsentPath });
    expect(service.isOpen()).toBe(false);
    paths.clearVaultCloudDir();
    expect(await phonesIn(livePath())).toEqual(["cloud"]);
    expect(await phonesIn(unsentPath)).toEqual(["cloud", "local"]);
  });

  it("keeps a replaced database without unsent edits as the safety copy only", async () => {
    expect(swap({ holdsUnsentEdits: false })).toEqual({ ok: true });
    expect(unsentFiles()).toEqual([]);
    expect(await phonesIn(livePath())).toEqual(["cloud"]);
    expect(await phonesIn(paths.getVaultCloudLocalDbPath())).toEqual(["cloud", "local"]);
  });

  it("takes away this computer's images of the replaced data", () => {
    const image = join(paths.getBackupsRoot(), "zelvanti.enc");
    writeFileSync(image, "old data");
    swap();
    expect(readdirSync(paths.getBackupsRoot())).toEqual([]);
  });

  it("puts a first database in place where there was none", async () => {
    service.deleteDatabase();
    expect(swap()).toEqual({ ok: true });
    expect(await phonesIn(livePath())).toEqual(["cloud"]);
  });

  it("keeps what a crash left in the log, although nobody has the key", async () => {
    const files = ["", "-wal"].map(
      (suffix) => [suffix, readFileSync(livePath() + suffix)] as const,
    );
    service.close();
    for (const [suffix, bytes] of files) writeFileSync(livePath() + suffix, bytes);
    const { unsentPath } = swap();
    expect(await phonesIn(livePath())).toEqual(["cloud"]);
    expect(await phonesIn(unsentPath!)).toEqual(["cloud", "local"]);
  });
});

describe("a swap that fails", () => {
  it("leaves the live database as it is when there is nothing to put in its place", async () => {
    rmSync(paths.getVaultCloudStagingDbPath());
    expect(swap()).toEqual({ ok: false, message: "Cloud staging database file is missing" });
    expect(service.isOpen()).toBe(false);
    expect(await phonesIn(livePath())).toEqual(["cloud", "local"]);
  });

  it("leaves the live database as it is when a step on the way fails", async () => {
    mkdirSync(join(paths.getBackupsRoot(), "zelvanti.enc"));
    expect(swap()).toEqual({ ok: false, message: expect.stringMatching(/./) });
    expect(await phonesIn(livePath())).toEqual(["cloud", "local"]);
    expect(unsentFiles()).toEqual([]);
  });

  it.each([
    ["reads the vault", "BEGIN; SELECT * FROM phones"],
    ["has the vault open", "SELECT * FROM phones"],
  ])("changes nothing while another program %s", async (_case, sql) => {
    service.getDatabase().pragma("busy_timeout = 0");
    const other = openFile(livePath(), { mustExist: true });
    configureEncryption(other, vault.key);
    other.exec(sql);
    addPhone("late");
    expect(swap()).toEqual({
      ok: false,
      message: "The latest changes couldn't be written to the database file",
    });
    if (other.inTransaction) other.exec("END");
    other.exec("INSERT INTO phones (phone) VALUES ('later')");
    other.close();
    expect(await phonesIn(livePath())).toEqual(["cloud", "local", "late", "later"]);
  });
});

it.each([
  ["beside it", () => join(paths.getVaultRoot(), "zelvanti.unsent-1.db")],
  ["in the cloud folder", () => paths.getVaultCloudLocalDbPath()],
])("undoes a swap that a crash interrupted, with the copy %s", async (_case, aside) => {
  const log = readFileSync(`${livePath()}-wal`);
  const file = readFileSync(livePath());
  service.close();
  writeFileSync(livePath(), file);
  linkSync(livePath(), aside());
  writeFileSync(`${aside()}-wal`, log);
  writeFileSync(join(paths.getVaultRoot(), "zelvanti.unsent-2.db"), "kept edits");
  expect(await phonesIn(livePath())).toEqual(["cloud", "local"]);
  expect(statSync(livePath()).nlink).toBe(1);
  expect(unsentFiles()).toEqual(["zelvanti.unsent-2.db"]);
});
