/** PANs, Aadhaars, driving licences, voter IDs and passports: a value each, and whose name is on it. */
import type { IdentityRecord, PanRecord } from "../../../common/records/family";
import type { ImportSaveResult } from "../../../common/records/statements";
import { toTitleCase, withoutGroups, withoutSpaces } from "../../../common/text";
import { BaseRepository } from "../../store/base-repository";

const upperCase = (value: string) => value.trim().toUpperCase();

/** By their tables. `called` is what a failure calls them. */
const KINDS = {
  pans: {
    column: "pan",
    called: "PAN",
    normalize: (value: string) => withoutGroups(upperCase(value)),
  },
  aadhaars: { column: "identifier", called: "Aadhaar", normalize: withoutSpaces },
  driving_licenses: { column: "identifier", called: "driving license", normalize: upperCase },
  voter_ids: { column: "identifier", called: "voter ID", normalize: upperCase },
  passports: { column: "identifier", called: "passport", normalize: upperCase },
};

export type IdentityTable = keyof typeof KINDS;
export type IdentityRow<Kind extends IdentityTable> = Kind extends "pans"
  ? PanRecord
  : IdentityRecord;

export class IdentityRepository<Kind extends IdentityTable> extends BaseRepository {
  constructor(private readonly table: Kind) {
    super();
  }

  /** Of a known document only the name on it changes, and never to none. */
  createOrUpdate(given: string, holderName?: string | null): ImportSaveResult {
    const { column, called, normalize } = KINDS[this.table];
    const value = normalize(given);
    const name = toTitleCase(holderName) || null;
    const known = this.getByValue(value);
    if (known) return this.updateName(known, name);
    const { changes, lastInsertRowid } = this.run(
      `INSERT INTO ${this.table} (${column}, name) VALUES (?, ?)`,
      [value, name],
    );
    // The number itself would end up in the log.
    if (!changes) throw new Error(`Failed to save ${called}`);
    return { id: Number(lastInsertRowid), result: { status: "created" } };
  }

  /** Older vaults hold some in groups. One that is written just like the given value comes first. */
  getByValue(given: string): IdentityRow<Kind> | undefined {
    const { column, normalize } = KINDS[this.table];
    const value = normalize(given);
    const textOf = (row: IdentityRow<Kind>) => row[column as keyof IdentityRow<Kind>] as string;
    const same = this.all<IdentityRow<Kind>>(`SELECT * FROM ${this.table} ORDER BY id`).filter(
      (row) => normalize(textOf(row)) === value,
    );
    const written = (text: string) => same.find((row) => textOf(row) === text);
    return written(upperCase(given)) ?? written(value) ?? same[0];
  }

  getById(id: number): IdentityRow<Kind> | undefined {
    return this.get(`SELECT * FROM ${this.table} WHERE id = ?`, [id]);
  }

  private updateName({ id, name: oldValue }: IdentityRow<Kind>, name: string | null) {
    if (!name || name.toLowerCase() === oldValue?.toLowerCase())
      return { id, result: { status: "upToDate" as const } };
    this.run(`UPDATE ${this.table} SET name = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?`, [
      name,
      id,
    ]);
    const changes = [{ field: "Name", oldValue, newValue: name }];
    return { id, result: { status: "updated" as const, changes } };
  }
}
