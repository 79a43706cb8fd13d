/** The folders of the documents vault: one flat level below its root. */
import { FOLDER_NAME_TAKEN, type VaultFolder } from "../../../common/records/documents";
import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";
import { isUniqueViolation } from "../../store/violations";

export const FOLDER_NOT_FOUND = "Folder not found.";

const WITH_STATS = `
  SELECT folder.id, folder.name, folder.sort_order, folder.created_at, folder.updated_at,
         COUNT(document.id) AS file_count,
         COALESCE(MAX(document.updated_at), folder.updated_at) AS last_updated
  FROM document_folders AS folder
  LEFT JOIN documents AS document ON document.folder_id = folder.id AND document.status = 'active'`;

/** Behind all others. */
const INSERT = `
  INSERT INTO document_folders (name, sort_order)
  SELECT ?, COALESCE(MAX(sort_order) + 1, 0) FROM document_folders WHERE true`;

export class FolderRepository extends BaseRepository {
  create(name: string): VaultFolder {
    const { lastInsertRowid } = refusingTakenName(() => this.run(INSERT, [name]));
    return this.getWithStats(Number(lastInsertRowid));
  }

  /** Whether there was none of this name. */
  ensure(name: string): boolean {
    return this.run(`${INSERT} ON CONFLICT DO NOTHING`, [name]).changes > 0;
  }

  rename(id: number, name: string): VaultFolder {
    refusingTakenName(() =>
      this.run(
        "UPDATE document_folders SET name = ?, updated_at = CURRENT_TIMESTAMP WHERE id = ?",
        [name, id],
      ),
    );
    return this.getWithStats(id);
  }

  exists(id: number): boolean {
    return this.get("SELECT 1 FROM document_folders WHERE id = ?", [id]) != null;
  }

  deleteById(id: number): void {
    this.run("DELETE FROM document_folders WHERE id = ?", [id]);
  }

  countFiles(id: number): number {
    const counted = this.get<{ count: number }>(
      "SELECT COUNT(*) AS count FROM documents WHERE folder_id = ? AND status = 'active'",
      [id],
    );
    return counted?.count ?? 0;
  }

  listAllWithStats(): VaultFolder[] {
    return this.all(`${WITH_STATS} GROUP BY folder.id ORDER BY folder.sort_order, folder.id`);
  }

  private getWithStats(id: number): VaultFolder {
    const folder = this.get<VaultFolder>(`${WITH_STATS} WHERE folder.id = ? GROUP BY folder.id`, [
      id,
    ]);
    if (!folder) throw new Refusal(FOLDER_NOT_FOUND);
    return folder;
  }
}

function refusingTakenName<Answer>(write: () => Answer): Answer {
  try {
    return write();
  } catch (error) {
    throw isUniqueViolation(error) ? new Refusal(FOLDER_NAME_TAKEN) : error;
  }
}
