/** Reads stored transactions with the type that they have by now. */
import { BaseRepository } from "../../store/base-repository";
import type { Connection } from "../../store/connection";
import { CONTRADICTED_TYPES, determineTransactionType } from "../statements/transactions";

const listed = (types: string[]) => types.map((type) => `'${type}'`).join(", ");

/**
 * Of the row `t`. Vaults have switches that were stored as purchases or dividends, for the name of
 * the other fund. Only lines whose units contradict their type are read again: there are few of them.
 */
export const TYPE = `CASE
  WHEN t.units < 0 AND t.type IN (${listed(CONTRADICTED_TYPES.leaving)})
    OR t.units > 0 AND t.type IN (${listed(CONTRADICTED_TYPES.arriving)})
  THEN transaction_type(t.description, t.units, t.amount, t.nav) ELSE t.type END`;

const taught = new WeakSet<Connection>();

export abstract class TransactionReader extends BaseRepository {
  protected override getDatabase(): Connection {
    const db = super.getDatabase();
    if (!taught.has(db)) db.function("transaction_type", { deterministic: true }, readAgain);
    taught.add(db);
    return db;
  }
}

function readAgain(description: unknown, units: unknown, amount: unknown, nav: unknown) {
  return determineTransactionType(
    String(description ?? ""),
    Number(units),
    Number(amount),
    Number(nav),
  );
}
