/**
 * The whole documents vault as one list, for its search and for picking a document: files outside
 * any folder first, then each folder with its files. Only files count towards a page.
 */
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import { byBaseLetters } from "../../../common/text";

type FileSlot =
  | { kind: "root"; doc: VaultDocument }
  | { kind: "folderFile"; folder: VaultFolder; doc: VaultDocument };

export interface VaultListModel {
  fileSlots: FileSlot[];
  /** Folders that show no file, by the place of the file that follows them. */
  emptiesBeforeFileIndex: Map<number, VaultFolder[]>;
}

/** A query of blanks finds everything. A Mac takes letters such as "ó" apart in the names of files. */
export function matchesSearch(query: string, name: string): boolean {
  const letters = (text: string) => text.normalize().toLowerCase();
  return letters(name).includes(letters(query.trim()));
}

export function sortVaultFolders(folders: readonly VaultFolder[]): VaultFolder[] {
  return [...folders].sort((a, b) => byBaseLetters.compare(a.name, b.name));
}

export function sortAndFilterFolderFiles(
  files: readonly VaultDocument[],
  query: string,
): VaultDocument[] {
  return files
    .filter(({ originalFilename }) => matchesSearch(query, originalFilename))
    .sort((a, b) => byBaseLetters.compare(a.originalFilename, b.originalFilename));
}

/** The folders come sorted; a folder that isn't in the map has no files. */
export function buildVaultListModel(
  rootFiles: readonly VaultDocument[],
  folders: readonly VaultFolder[],
  folderFiles: ReadonlyMap<number, readonly VaultDocument[]>,
  query: string,
): VaultListModel {
  const fileSlots: FileSlot[] = sortAndFilterFolderFiles(rootFiles, query).map((doc) => ({
    kind: "root",
    doc,
  }));
  const emptiesBeforeFileIndex = new Map<number, VaultFolder[]>();
  for (const folder of folders) {
    const files = sortAndFilterFolderFiles(folderFiles.get(folder.id) ?? [], query);
    for (const doc of files) fileSlots.push({ kind: "folderFile", folder, doc });
    if (files.length > 0 || !matchesSearch(query, folder.name)) continue;
    const before = emptiesBeforeFileIndex.get(fileSlots.length) ?? [];
    emptiesBeforeFileIndex.set(fileSlots.length, [...before, folder]);
  }
  return { fileSlots, emptiesBeforeFileIndex };
}

export function vaultListHasContent(model: VaultListModel): boolean {
  return model.fileSlots.length > 0 || model.emptiesBeforeFileIndex.size > 0;
}

/** The folder that the list begins with, if it doesn't begin with a file outside any folder. */
export function firstSearchResultFolderId(model: VaultListModel): number | null {
  const [first] = model.fileSlots;
  const anchored = model.emptiesBeforeFileIndex.get(0)?.[0];
  return anchored?.id ?? (first?.kind === "folderFile" ? first.folder.id : null);
}

export function findAnchorForEmptyFolder(
  folderId: number,
  anchored: VaultListModel["emptiesBeforeFileIndex"],
): number | null {
  for (const [index, folders] of anchored)
    if (folders.some(({ id }) => id === folderId)) return index;
  return null;
}

export function pageIndexForEmptyFolderAnchor(anchor: number, slots: number, pageSize: number) {
  if (pageSize <= 0 || slots === 0) return 0;
  return Math.floor(Math.min(anchor, slots - 1) / pageSize);
}

export function findGlobalFileIndexForDocumentId(
  slots: readonly FileSlot[],
  documentId: string,
): number | null {
  const index = slots.findIndex(({ doc }) => doc.id === documentId);
  return index < 0 ? null : index;
}

export function needFolderHeaderBeforeFileSlot(
  slots: readonly FileSlot[],
  index: number,
  slot: FileSlot,
): boolean {
  const before = slots[index - 1];
  if (slot.kind === "root") return false;
  return before?.kind !== "folderFile" || before.folder.id !== slot.folder.id;
}

export type VaultListEntry =
  | { kind: "file"; doc: VaultDocument }
  /** `fileCount` is that of the whole folder; a folder goes on over several pages. */
  | { kind: "folder"; folder: VaultFolder; docs: VaultDocument[]; fileCount: number };

/** What a page shows, from top to bottom. */
export function vaultListPage(model: VaultListModel, page: number, size: number): VaultListEntry[] {
  const { fileSlots, emptiesBeforeFileIndex } = model;
  const start = page * size;
  const end = Math.min(start + size, fileSlots.length);
  const entries: VaultListEntry[] = [];
  const addEmptyFolders = (index: number) => {
    for (const folder of emptiesBeforeFileIndex.get(index) ?? [])
      entries.push({ kind: "folder", folder, docs: [], fileCount: 0 });
  };
  for (const [offset, slot] of fileSlots.slice(start, end).entries()) {
    const index = start + offset;
    addEmptyFolders(index);
    const last = entries.at(-1);
    if (slot.kind === "root") entries.push({ kind: "file", doc: slot.doc });
    else if (offset > 0 && !needFolderHeaderBeforeFileSlot(fileSlots, index, slot))
      last?.kind === "folder" && last.docs.push(slot.doc);
    else {
      const { folder, doc } = slot;
      const isInFolder = (other: FileSlot) =>
        other.kind === "folderFile" && other.folder.id === folder.id;
      const fileCount = fileSlots.filter(isInFolder).length;
      entries.push({ kind: "folder", folder, docs: [doc], fileCount });
    }
  }
  if (end === fileSlots.length) addEmptyFolders(end);
  return entries;
}

/** What stands in the place of a folder's files when it shows none. */
export function emptyFolderNote({ file_count }: VaultFolder, query: string): string {
  return query.trim() && file_count > 0 ? "No files match your search." : "This folder is empty.";
}

/** Closes an open folder; of those on the page only one is open at a time. */
export function toggleVaultFolder(
  closed: ReadonlySet<number>,
  folderId: number,
  page: readonly VaultListEntry[],
): Set<number> {
  const next = new Set(closed);
  if (!closed.has(folderId)) return next.add(folderId);
  for (const entry of page) if (entry.kind === "folder") next.add(entry.folder.id);
  next.delete(folderId);
  return next;
}
