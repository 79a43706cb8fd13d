/** The vault store against the database engine alone, with 100,000 transactions in the vault. */
import { createCipheriv, randomBytes } from "node:crypto";
import { writeFileSync } from "node:fs";
import { BaseRepository } from "../../core/store/base-repository";
import type { Connection } from "../../core/store/connection";
import type { DatabaseService } from "../../core/store/database";
import { openTestVault } from "../../core/store/test-vault";
import { compare, type Measurement } from "../measurement";

/**
 * Sets the store's own paths against the bare engine on one vault of 100,000 transactions: writing
 * a sealed image, reading all rows in one list and reading them one by one. The three run one
 * after another on the same database, which is deleted at the end even if one fails. The filling
 * of the vault is exported, as other benchmarks need the same rows.
 */
const TRANSACTIONS = 100_000;

const ALL = "SELECT * FROM mutual_fund_transactions";
const ONE = "SELECT * FROM mutual_fund_transactions WHERE id = ?";

export async function measure(): Promise<Measurement[]> {
  const { database } = await openTestVault();
  const db = database.getDatabase();
  fill(db, TRANSACTIONS);
  try {
    return [await measureImage(database), await measureList(db), await measureSingleRows(db)];
  } finally {
    database.deleteDatabase();
  }
}

/**
 * Adds nothing to the inherited `all` and `get`, so whatever it takes beyond the bare statement is
 * the cost of the base class.
 */
class Transactions extends BaseRepository {
  list = () => this.all(ALL);
  find = (id: number) => this.get(ONE, [id]);
}

async function measureImage(database: DatabaseService): Promise<Measurement> {
  const key = randomBytes(32);
  const path = `${database.getDatabasePath()}.image`;
  const ratio = await compare(
    async () => void (await database.createBackupDatabaseBuffer(path, key)),
    async () => {
      // A cipher can't be used again after `final`, so each round makes its own, with a fresh
      // nonce.
      const cipher = createCipheriv("chacha20-poly1305", key, randomBytes(12), {
        authTagLength: 16,
      });
      const db = database.getDatabase();
      db.pragma("integrity_check");
      // `flush` waits until the data has reached the disk, so the floor includes that wait. Only
      // the ciphertext is written, as nobody reads this file back.
      writeFileSync(path, cipher.update(db.serialize()), { flush: true });
      cipher.final();
    },
  );
  const name = "sealed image by its thread, against check, serialise, encrypt and write";
  // The thread starts anew for each image, and has to decipher what the floor has in memory.
  return { name, ratio, aim: 3 };
}

async function measureList(db: Connection): Promise<Measurement> {
  const repository = new Transactions();
  // Prepared once outside the comparison, so the floor is only running the statement and building
  // the rows.
  const statement = db.prepare(ALL);
  const ratio = await compare(
    async () => void repository.list(),
    async () => void statement.all(),
  );
  return { name: "100,000 rows in one list, against the bare statement", ratio, aim: 1.3 };
}

async function measureSingleRows(db: Connection): Promise<Measurement> {
  const repository = new Transactions();
  const statement = db.prepare(ONE);
  const ratio = await compare(
    async () => {
      // Both sides look up the same ids in the same order and drop what they get.
      for (let id = 1; id <= TRANSACTIONS; id++) repository.find(id);
    },
    async () => {
      for (let id = 1; id <= TRANSACTIONS; id++) statement.get(id);
    },
  );
  return { name: "100,000 rows one by one, against the bare statement", ratio, aim: 1.3 };
}

/**
 * Puts all transactions in one folio with the fixed id 1, so it is meant to run once on a vault
 * that has no such folio. The single transaction avoids a commit per row.
 */
export function fill(db: Connection, transactions: number): void {
  db.transaction(() => {
    // A fixed moment, the start of 1970, keeps the rows the same from run to run.
    const now = new Date(0).toISOString();
    db.prepare(
      "INSERT INTO mutual_fund_folios (id, folio_number, isin, created_at, updated_at) VALUES (1, '1', 'INF1', ?, ?)",
    ).run(now, now);
    const add = db.prepare(
      `INSERT INTO mutual_fund_transactions
       (folio_id, isin, date, type, amount, units, nav, description, balance, created_at, updated_at)
       VALUES (1, 'INF1', '2024-05-06', 'PURCHASE', ?, ?, 52.5, 'Systematic investment', ?, ?, ?)`,
    );
    for (let index = 0; index < transactions; index++) {
      // Only units and balance differ between rows: index 14 gets 2 units and a balance of 21.
      add.run(5000, index / 7, index * 1.5, now, now);
    }
  })();
}
