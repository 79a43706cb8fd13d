/** Reads what lies in the documents vault. What can't be read is absent, and the problem says why. */
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import { documentsService } from "./documents-service";

export interface VaultContents {
  /** In the order in which they were made. */
  folders?: readonly VaultFolder[];
  /** Files outside any folder, the last changed first. */
  rootFiles?: readonly VaultDocument[];
  problems: readonly string[];
}

export async function readVault(): Promise<VaultContents> {
  const [folders, files] = await Promise.all([
    documentsService.listFolders(),
    documentsService.listRootFiles(),
  ]);
  return {
    folders: folders.success ? folders.folders : undefined,
    rootFiles: files.success ? files.documents : undefined,
    problems: [
      !folders.success && (folders.error || "Unable to load folders."),
      !files.success && (files.error || "Unable to load documents."),
    ].filter((problem) => problem !== false),
  };
}

/** By the folders' ids. */
export interface FolderContents {
  files: ReadonlyMap<number, readonly VaultDocument[]>;
  problems: ReadonlyMap<number, string>;
}

export async function readFolders(folders: readonly VaultFolder[]): Promise<FolderContents> {
  const files = new Map<number, readonly VaultDocument[]>();
  const problems = new Map<number, string>();
  const readOne = async ({ id, name }: VaultFolder) => {
    const answer = await documentsService.listFolderFiles(id);
    if (answer.success) files.set(id, answer.documents);
    else problems.set(id, answer.error || `Could not load files for folder “${name}”.`);
  };
  await Promise.all(folders.map(readOne));
  return { files, problems };
}
