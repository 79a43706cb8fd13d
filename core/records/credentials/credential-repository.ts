/** The rows of the saved logins. Accounts that a portal filled in name theirs. */
import type { Credential, CredentialFields } from "../../../common/records/credentials";
import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";
import { isForeignKeyViolation } from "../../store/violations";

const COLUMNS = [
  "title",
  "username",
  "password",
  "notes",
  "url",
  "owner_profile_id",
  "source",
] as const satisfies (keyof CredentialFields)[];

const IN_USE =
  "This credential is linked to accounts EPF or CDSL etc. It cannot be deleted from here. Please delete the linked account first.";

export class CredentialRepository extends BaseRepository {
  create(fields: CredentialFields): Credential {
    const title = checkedTitle(fields.title, "Title is required.");
    const { lastInsertRowid } = this.run(
      `INSERT INTO credentials (${COLUMNS.join(", ")})
       VALUES (${COLUMNS.map(() => "?").join(", ")})`,
      COLUMNS.map((column) => (column === "title" ? title : (fields[column] ?? null))),
    );
    return this.getExisting(Number(lastInsertRowid));
  }

  getCredentialById(id: number): Credential | undefined {
    return this.get("SELECT * FROM credentials WHERE id = ?", [id]);
  }

  /** Letter case doesn't matter. */
  getByTitle(title: string): Credential | undefined {
    return this.get("SELECT * FROM credentials WHERE title = ? COLLATE NOCASE ORDER BY id", [
      title.trim(),
    ]);
  }

  /** The oldest one from this source for this address and user name, whose letter case doesn't matter. */
  getByUsername(login: { source: string; url: string; username: string }): Credential | undefined {
    return this.get(
      `SELECT * FROM credentials
       WHERE source = @source AND url = @url AND username = @username COLLATE NOCASE ORDER BY id`,
      login,
    );
  }

  /** What is absent stays; null clears. */
  update(id: number, changes: Partial<CredentialFields>): Credential {
    const credential = this.getExisting(id);
    const given = COLUMNS.filter((column) => changes[column] !== undefined);
    if (given.length === 0) return credential;
    this.run(
      `UPDATE credentials SET ${given.map((column) => `${column} = ?`).join(", ")},
         updated_at = CURRENT_TIMESTAMP WHERE id = ?`,
      [
        ...given.map((column) =>
          column === "title"
            ? checkedTitle(changes.title, "Title cannot be empty.")
            : changes[column],
        ),
        id,
      ],
    );
    return this.getExisting(id);
  }

  deleteById(id: number): boolean {
    try {
      return this.run("DELETE FROM credentials WHERE id = ?", [id]).changes > 0;
    } catch (error) {
      throw isForeignKeyViolation(error) ? new Refusal(IN_USE) : error;
    }
  }

  getAll(): Credential[] {
    return this.all("SELECT * FROM credentials ORDER BY created_at, id");
  }

  count(): number {
    return this.get<{ count: number }>("SELECT COUNT(*) AS count FROM credentials")?.count ?? 0;
  }

  private getExisting(id: number): Credential {
    const credential = this.getCredentialById(id);
    if (!credential) throw new Refusal(`Credential not found: id ${id}`);
    return credential;
  }
}

function checkedTitle(given: string | null | undefined, missing: string): string {
  const title = given?.trim();
  if (!title) throw new Refusal(missing);
  return title;
}
