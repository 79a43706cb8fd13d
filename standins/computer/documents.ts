/** The documents of a computer in a story: filed, thrown away and opened by the vault's own services. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { AppModeService } from "../../core/notices/app-mode";
import { platform } from "../../core/platform/platform";
import { getDocumentContent } from "../../core/records/documents/document-store";
import { addToVault, removeFromVault } from "../../core/records/documents/document-vault";
import { DatabaseService } from "../../core/store/database";
import { BackupStatusService } from "../../core/sync/backup/backup-status";

interface Listed {
  id: string;
  name: string;
}

/** The first three answer whether the write guard let them through. */
export const documentCommands = {
  fileDocument: (name: string) => file(name),

  /** The oldest one. */
  async throwDocumentAway(): Promise<boolean> {
    if (!AppModeService.getInstance().canWrite()) return false;
    const [document] = listDocuments("active");
    if (document) expectSuccess(removeFromVault(document.id));
    return true;
  },

  /** What was thrown away last is filed again. */
  async fileDocumentAgain(): Promise<boolean> {
    const canWrite = AppModeService.getInstance().canWrite();
    const document = canWrite && listDocuments("deleted").at(-1);
    return document ? file(document.name) : canWrite;
  },

  /** Tries every document. `missing` is what the drive says that it lacks. */
  async openDocuments(): Promise<Record<"opened" | "closed" | "missing", string[]>> {
    const opened: string[] = [];
    const closed: string[] = [];
    for (const { id, name } of listDocuments("active")) {
      const content = await getDocumentContent(id);
      const isRight = content.success && Buffer.from(content.data).toString() === name;
      (isRight ? opened : closed).push(name);
    }
    const [drive] = BackupStatusService.getInstance().getOverallSyncStatus().emails;
    return { opened, closed, missing: drive?.missingDocuments ?? [] };
  },
};

/** The content is the name, so that everybody can tell whether it is the right one. */
async function file(name: string): Promise<boolean> {
  if (!AppModeService.getInstance().canWrite()) return false;
  const desk = join(platform().application.folders.userData, "desk");
  mkdirSync(desk, { recursive: true });
  writeFileSync(join(desk, name), name);
  const answer = await addToVault(join(desk, name), null);
  if ("blocked" in answer) return false;
  expectSuccess(answer);
  return true;
}

function expectSuccess(answer: { success: boolean; error?: string }): void {
  if (!answer.success) throw new Error(answer.error);
}

function listDocuments(status: "active" | "deleted"): Listed[] {
  return DatabaseService.getInstance()
    .getDatabase()
    .prepare(
      `SELECT doc_uuid AS id, original_filename AS name FROM documents
       WHERE status = ? ORDER BY updated_at, id`,
    )
    .all(status) as Listed[];
}
