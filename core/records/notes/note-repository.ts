/** The rows of the notes. One at most is pinned; the others have an order of their own. */
import type { Note } from "../../../common/records/notes";
import { Refusal } from "../../app/refusal";
import { BaseRepository, inTransaction } from "../../store/base-repository";
import { isUniqueViolation } from "../../store/violations";

export const NOT_SAVED = "Unable to save. Please try again.";

export class NoteRepository extends BaseRepository {
  getById(id: number): Note | undefined {
    return this.get("SELECT * FROM notes WHERE id = ?", [id]);
  }

  /**
   * The pinned note comes first whatever its sort_order. Notes with the same sort_order follow by
   * id.
   */
  listAll(): Note[] {
    return this.all("SELECT * FROM notes ORDER BY is_pinned DESC, sort_order, id");
  }

  count(): number {
    return this.get<{ count: number }>("SELECT COUNT(*) AS count FROM notes")?.count ?? 0;
  }

  getPinned(): Note | undefined {
    return this.get("SELECT * FROM notes WHERE is_pinned = 1");
  }

  /** Letter case doesn't tell two titles apart. */
  getByTitle(title: string): Note | undefined {
    // The title is trimmed as it is on saving, so " Keys " finds "Keys".
    return this.get("SELECT * FROM notes WHERE title = ? COLLATE NOCASE", [title.trim()]);
  }

  /** Behind all notes that aren't pinned. */
  create(title: string, body: string | null | undefined): Note {
    // MAX without a GROUP BY gives one row even if no note matches, so the insert happens in an
    // empty table too: MAX is null there and the place becomes 0. After places 0, 1 and 2 the new
    // note gets 3.
    const { lastInsertRowid } = refusingUsedTitle(() =>
      this.run(
        `INSERT INTO notes (title, body, sort_order)
         SELECT ?, ?, COALESCE(MAX(sort_order) + 1, 0) FROM notes WHERE is_pinned = 0`,
        [checkedTitle(title), body ?? ""],
      ),
    );
    return this.getSaved(Number(lastInsertRowid));
  }

  /** What is absent stays; null empties the body. */
  update(id: number, { title, body }: { title?: string; body?: string | null }): Note {
    const note = this.getExisting(id);
    // With nothing to change, updated_at stays as it was. A note that doesn't exist has been
    // refused by then.
    if (title === undefined && body === undefined) return note;
    // Only undefined means "leave it": a title of null goes to the check and is refused like a
    // blank one.
    const changed = {
      id,
      title: title === undefined ? note.title : checkedTitle(title),
      body: body === undefined ? note.body : (body ?? ""),
    };
    refusingUsedTitle(() =>
      this.run(
        `UPDATE notes SET title = @title, body = @body, updated_at = CURRENT_TIMESTAMP
         WHERE id = @id`,
        changed,
      ),
    );
    return this.getSaved(id);
  }

  /**
   * False when there was no such note.
   */
  deleteById(id: number): boolean {
    return this.run("DELETE FROM notes WHERE id = ?", [id]).changes > 0;
  }

  /** All notes that aren't pinned, in their new order. */
  reorder(ids: number[]): void {
    const unpinned = this.listAll().filter(({ is_pinned }) => !is_pinned);
    if (unpinned.length === 0 && ids.length > 0) throw new Refusal("Nothing to reorder.");
    // Equal length and every id present also rule out doubles: for the notes 1, 3 and 4, the list
    // 4, 3, 3 is long enough but lacks 1.
    const isComplete =
      ids.length === unpinned.length && unpinned.every(({ id }) => ids.includes(id));
    if (!isComplete) throw new Refusal(NOT_SAVED);
    // All places change or none, so a failure halfway can't leave a mixture of the old order and
    // the new. The pinned note keeps its old number, which one of the others may then share.
    inTransaction(() => {
      for (const [place, id] of ids.entries())
        this.run("UPDATE notes SET sort_order = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?", [
          place,
          id,
        ]);
    });
  }

  /** A note that loses its pin goes back to its place among the others. */
  setPinned(id: number, isPinned: boolean): Note {
    return inTransaction(() => {
      // Comes first, so that an unknown id is refused before another note loses its pin.
      this.getExisting(id);
      // The old pin goes before the new one is set, so two notes are at no point pinned together.
      // Unpinning skips this and leaves the others alone.
      if (isPinned)
        this.run("UPDATE notes SET is_pinned = 0 WHERE is_pinned = 1 AND id <> ?", [id]);
      this.run("UPDATE notes SET is_pinned = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?", [
        Number(isPinned),
        id,
      ]);
      return this.getSaved(id);
    });
  }

  private getExisting(id: number): Note {
    const note = this.getById(id);
    if (!note) throw new Refusal("This note is no longer available. Please try again.");
    return note;
  }

  /**
   * Reads the row again after a write, for the values that the database filled in, such as
   * updated_at.
   */
  private getSaved(id: number): Note {
    const note = this.getById(id);
    if (!note) throw new Refusal(NOT_SAVED);
    return note;
  }
}

/**
 * Gives back the trimmed title, which is what gets stored.
 */
function checkedTitle(given: string | null): string {
  const title = given?.trim();
  if (!title) throw new Refusal("Please enter a title.");
  return title;
}

/**
 * Leaves it to the database to find a used title, instead of asking beforehand. Other errors, a
 * refused blank title among them, pass through unchanged.
 */
function refusingUsedTitle<Answer>(write: () => Answer): Answer {
  try {
    return write();
  } catch (error) {
    throw isUniqueViolation(error) ? new Refusal("This title is already in use.") : error;
  }
}
