/** Which member of the family a record belongs to, one at most. What the user has set by hand stays. */
import { BaseRepository } from "./base-repository";

export class OwnerTable extends BaseRepository {
  constructor(
    private readonly table: string,
    /** The column with the record's id. */
    private readonly record: string,
  ) {
    super();
  }

  ownerOf(recordId: number): number | undefined {
    const query = `SELECT profile_id FROM ${this.table} WHERE ${this.record} = ?`;
    return this.get<{ profile_id: number }>(query, [recordId])?.profile_id;
  }

  setFromUser(recordId: number, profileId: number): void {
    this.link(recordId, profileId, "manual");
  }

  // `mayMove` is false when it is only for a record that nobody owns yet.

  assignFromImport(recordId: number, profileId: number, mayMove = true): void {
    this.link(recordId, profileId, "import", mayMove);
  }

  assignFromPortal(recordId: number, profileId: number, mayMove = true): void {
    this.link(recordId, profileId, "portal", mayMove);
  }

  /** What the user has set for one record holds for another that is the same, unless he has set that one's, too. */
  passOn(recordId: number, otherId: number): void {
    this.run(
      `INSERT INTO ${this.table} (${this.record}, profile_id, source)
       SELECT ?, profile_id, source FROM ${this.table} WHERE ${this.record} = ? AND source = 'manual'
       ON CONFLICT (${this.record}) DO UPDATE
         SET profile_id = excluded.profile_id, source = excluded.source, updated_at = CURRENT_TIMESTAMP
         WHERE source <> 'manual'`,
      [otherId, recordId],
    );
  }

  clearProfile(recordId: number): void {
    this.run(`DELETE FROM ${this.table} WHERE ${this.record} = ?`, [recordId]);
  }

  private link(
    recordId: number,
    profileId: number,
    source: "manual" | "import" | "portal",
    mayMove = true,
  ): void {
    this.run(
      `INSERT INTO ${this.table} (${this.record}, profile_id, source) VALUES (?, ?, ?)
       ON CONFLICT (${this.record}) DO UPDATE
         SET profile_id = excluded.profile_id, source = excluded.source, updated_at = CURRENT_TIMESTAMP
         WHERE excluded.source = 'manual'
           OR (source = excluded.source AND profile_id <> excluded.profile_id AND ?)`,
      [recordId, profileId, source, Number(mayMove)],
    );
  }
}
