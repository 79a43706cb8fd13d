/** Keeps the records of one kind, each with whom and what it is linked to. */
import type { HouseholdRecord } from "../../common/records/household";
import { Refusal } from "../app/refusal";
import { BaseRepository, inTransaction } from "../store/base-repository";
import { documentCleanupForEntity } from "./documents/document-cleanup";
import type {
  Entry,
  LinkLists,
  LinkTable,
  OwnColumn,
  RecordKind,
  StoredFields,
} from "./record-kind";

/**
 * Names that differ only in letter case count as equal here, and the id then keeps their order
 * steady.
 */
const BY_NAME = "ORDER BY display_name COLLATE NOCASE, id";

/**
 * One class for all kinds: the names of tables and columns come from the kind and are written into
 * the SQL, while values and ids are always bound as parameters.
 */
export class RecordStore<
  Key extends string,
  Row extends HouseholdRecord,
  Links extends LinkLists,
> extends BaseRepository {
  private readonly columns: string[];
  private readonly lists: [name: string, table: LinkTable][];

  constructor(private readonly kind: RecordKind<Key, Row, Links>) {
    super();
    // Insert, update and the list of values all go through this array, so each placeholder meets
    // its own value. Columns that aren't in it, such as updated_at, can't be set by a record that
    // is sent.
    this.columns = ["display_name", ...Object.keys(kind.columns), "notes"];
    this.lists = Object.entries(kind.links);
  }

  list(): Entry<Key, Row, Links>[] {
    const rows = this.all<Row>(`SELECT * FROM ${this.kind.table} ${BY_NAME}`);
    if (rows.length === 0) return [];
    // One query for each link table, however many records there are: a list of loans takes four in
    // all.
    const links = this.lists.map(([name, table]) => [name, this.linksByRecord(table)] as const);
    // A record without links in a table isn't in that table's map and gets an empty list.
    return rows.map((row) =>
      this.entry(row, (name) => links.find(([list]) => list === name)?.[1].get(row.id) ?? []),
    );
  }

  find(id: number): Entry<Key, Row, Links> | undefined {
    const row = this.get<Row>(`SELECT * FROM ${this.kind.table} WHERE id = ?`, [id]);
    return (
      row && this.entry(row, (name) => this.linksByRecord(this.tableOf(name), id).get(id) ?? [])
    );
  }

  /**
   * Record and links are written together or not at all: a link that fails takes the new row back
   * with it.
   */
  create(record: StoredFields<Row>, links: Links): Entry<Key, Row, Links> {
    return inTransaction(() => {
      const { lastInsertRowid } = this.run(
        `INSERT INTO ${this.kind.table} (${this.columns.join(", ")})
         VALUES (${this.columns.map(() => "?").join(", ")})`,
        this.values(record),
      );
      return this.link(Number(lastInsertRowid), links);
    });
  }

  /** Its links are replaced as a whole. Nothing is written when there is no such record. */
  update(id: number, record: StoredFields<Row>, links: Links): Entry<Key, Row, Links> | undefined {
    return inTransaction(() => {
      const { changes } = this.run(
        `UPDATE ${this.kind.table} SET ${this.columns.map((column) => `${column} = ?`).join(", ")},
           updated_at = CURRENT_TIMESTAMP WHERE id = ?`,
        [...this.values(record), id],
      );
      // Must come before the links, or they would be written for a record that doesn't exist.
      if (!changes) return undefined;
      // Old links go from every table of the kind, also where the new list is empty; that is how a
      // link is removed.
      for (const [, { table, record: column }] of this.lists)
        this.run(`DELETE FROM ${table} WHERE ${column} = ?`, [id]);
      return this.link(id, links);
    });
  }

  /**
   * Takes the record's attachments along; the documents stay. All of it happens or nothing, which is
   * refused while something still needs the record.
   */
  delete(id: number): boolean {
    return inTransaction(() => {
      // Asked within the transaction and before anything is deleted. A kind without this rule
      // never refuses.
      const reason = this.kind.neededBy?.(id);
      if (reason) throw new Refusal(reason);
      const { changes } = this.run(`DELETE FROM ${this.kind.table} WHERE id = ?`, [id]);
      // Only when a row has gone, so an unknown id leaves the documents' side untouched.
      if (changes) documentCleanupForEntity(this.kind.table, id);
      return changes > 0;
    });
  }

  /** The names of the records that a link of this list joins to the member, vehicle or property. */
  namesLinkedTo(list: keyof Links & string, id: number): string[] {
    // Looks from the other end: for a vehicle it picks the loans whose id stands beside that
    // vehicle in the link table.
    const { table, record, to } = this.tableOf(list);
    return this.names(`id IN (SELECT ${record} FROM ${table} WHERE ${to} = ?)`, id);
  }

  /** The names of the records that name another one in a column of their own. */
  namesWith(column: OwnColumn<Row>, id: number): string[] {
    return this.names(`${column} = ?`, id);
  }

  private names(condition: string, id: number): string[] {
    const rows = this.all<HouseholdRecord>(
      `SELECT display_name FROM ${this.kind.table} WHERE ${condition} ${BY_NAME}`,
      [id],
    );
    return rows.map((row) => row.display_name);
  }

  private tableOf(list: string): LinkTable {
    return this.kind.links[list as keyof Links];
  }

  /**
   * Puts the row under the kind's key and each list under its own name, as in "loan", "links",
   * "vehicleLinks" and "propertyLinks". Every list is there, if only empty.
   */
  private entry(row: Row, linksOf: (list: string) => object[]): Entry<Key, Row, Links> {
    const lists = this.lists.map(([name]) => [name, linksOf(name)]);
    return { [this.kind.key]: row, ...Object.fromEntries(lists) } as Entry<Key, Row, Links>;
  }

  /** Of one record, or of all at once. */
  private linksByRecord({ table, record, to }: LinkTable, id?: number): Map<number, object[]> {
    // Without an id the WHERE and its parameter both fall away; the two conditions have to stay
    // the same. Only links to members have a role, so only they are sorted by it first.
    const rows = this.all<{ record: number }>(
      `SELECT ${record} AS record, ${linkColumns(to).join(", ")} FROM ${table}
       ${id === undefined ? "" : `WHERE ${record} = ?`}
       ORDER BY ${record}, ${to === "profile_id" ? "role, " : ""}display_order, id`,
      id === undefined ? [] : [id],
    );
    const found = new Map<number, object[]>();
    // The record's id serves as the key and is left out of the link, which so has the same columns
    // as one that was sent.
    for (const { record, ...link } of rows) {
      const links = found.get(record);
      if (links) links.push(link);
      else found.set(record, [link]);
    }
    return found;
  }

  /**
   * Expects that the record has no links yet: it only adds. The update clears the old ones before
   * it calls this.
   */
  private link(id: number, links: Links): Entry<Key, Row, Links> {
    for (const [name, { table, record, to }] of this.lists) {
      const columns = linkColumns(to);
      for (const link of links[name as keyof Links] as Record<string, unknown>[])
        this.run(
          `INSERT INTO ${table} (${record}, ${columns.join(", ")})
           VALUES (?, ${columns.map(() => "?").join(", ")})`,
          [id, ...columns.map((column) => link[column])],
        );
    }
    // Read back rather than put together from what was sent, so the answer has the stored row and
    // the links in their sorted order.
    const stored = this.find(id);
    if (!stored) throw new Error(`${this.kind.table} ${id} can't be read after it was written`);
    return stored;
  }

  private values(record: StoredFields<Row>): unknown[] {
    return this.columns.map((column) => {
      const value = record[column as keyof typeof record] as unknown;
      // SQLite would store "not a number" as nothing, and a text as it comes.
      const isNumber = this.kind.columns[column as OwnColumn<Row>] === "number";
      // Null passes as "not given", but NaN, Infinity and a text such as "12" don't. It is a plain
      // error and no refusal, because it speaks of table and column and not to the user.
      if (isNumber && value !== null && !Number.isFinite(value))
        throw new Error(`${this.kind.table}.${column} takes numbers only`);
      return value;
    });
  }
}

/**
 * Used for writing and reading alike, so a column added here must exist in every link table of
 * that sort.
 */
function linkColumns(to: LinkTable["to"]): string[] {
  return to === "profile_id" ? [to, "role", "display_order"] : [to, "display_order"];
}
