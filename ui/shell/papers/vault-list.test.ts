/*
 * Checks how the vault's files and folders become one searchable list that is cut into pages. The
 * tests share one small vault, build a model from it for a query, and compare pages written out as
 * short strings, so that order, counts and grouping are checked together. Others go on to the
 * places of single files and empty folders, and to the opening and closing of folders. Nothing is
 * drawn or loaded: the functions under test work on plain values.
 */
import { expect, test } from "vitest";
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import {
  buildVaultListModel,
  emptyFolderNote,
  findAnchorForEmptyFolder,
  findGlobalFileIndexForDocumentId,
  firstSearchResultFolderId,
  matchesSearch,
  pageIndexForEmptyFolderAnchor,
  sortVaultFolders,
  toggleVaultFolder,
  vaultListHasContent,
  vaultListPage,
} from "./vault-list";

/**
 * Only the fields that the list reads are filled in. The id is the name, so expected results can
 * be read as names.
 */
const file = (name: string) => ({ id: name, originalFilename: name }) as VaultDocument;
const names = (...all: string[]) => all.map(file);

/** "A" with two files, "B" with none, "C" with one. */
const folders = ["A", "B", "C"].map(
  (name, at) => ({ id: at + 1, name, file_count: [2, 0, 1][at] }) as VaultFolder,
);
/**
 * Folder 2 is left out on purpose of the lookup, since a missing entry has to count as no files.
 * The files of folder 1 are out of order, so that the sorting shows.
 */
const contents = new Map([
  [1, names("tax.pdf", "Áadhaar.pdf")],
  [3, names("Policy.pdf")],
]);
const modelFor = (query: string) =>
  buildVaultListModel(names("will.pdf"), folders, contents, query);

/** The list as it reads: folders with their count, and their files in brackets. */
const read = (model: ReturnType<typeof modelFor>, page = 0, size = 10) =>
  vaultListPage(model, page, size).map((entry) =>
    entry.kind === "file"
      ? entry.doc.id
      : `${entry.folder.name} ${entry.fileCount} [${entry.docs.map(({ id }) => id).join(" ")}]`,
  );

test("folders without a file to show keep their place between the files", () => {
  const model = modelFor("  ");
  expect(model.fileSlots).toHaveLength(4);
  // "B" is anchored at 3 because three files come before it: will.pdf, Áadhaar.pdf and tax.pdf.
  expect([...model.emptiesBeforeFileIndex]).toEqual([[3, [folders[1]]]]);
  expect(read(model)).toEqual([
    "will.pdf",
    "A 2 [Áadhaar.pdf tax.pdf]",
    "B 0 []",
    "C 1 [Policy.pdf]",
  ]);
  expect(findGlobalFileIndexForDocumentId(model.fileSlots, "tax.pdf")).toBe(2);
  expect(findGlobalFileIndexForDocumentId(model.fileSlots, "gone")).toBeNull();
});

test("a search finds a file that was named on a Mac", () => {
  // NFD takes the vowel sign in the name apart, so without normalizing both sides the same word
  // would not be found.
  expect(matchesSearch("சொத்து", "சொத்து 2024.pdf".normalize("NFD"))).toBe(true);
});

// The last column is the id of the folder that the result begins with, or null. "b" matches no
// file but the name of "B", so the empty folder itself is found; "a" leaves out will.pdf and
// Policy.pdf.
test.each([
  ["POLICY", ["C 1 [Policy.pdf]"], 3],
  ["b", ["B 0 []"], 2],
  ["a", ["A 2 [Áadhaar.pdf tax.pdf]"], 1],
  ["c", ["C 1 [Policy.pdf]"], 3],
  ["w", ["will.pdf"], null],
  ["nothing", [], null],
])("a search for %j finds %j", (query, found, firstFolder) => {
  const model = modelFor(query);
  expect(read(model)).toEqual(found);
  expect(vaultListHasContent(model)).toBe(found.length > 0);
  expect(firstSearchResultFolderId(model)).toBe(firstFolder);
});

test("a folder that goes on over the page's end begins anew on the next", () => {
  const model = modelFor("");
  expect(read(model, 0, 2)).toEqual(["will.pdf", "A 2 [Áadhaar.pdf]"]);
  // The second page starts in the middle of "A", so its header is repeated and still counts both
  // files, though only one is listed.
  expect(read(model, 1, 2)).toEqual(["A 2 [tax.pdf]", "B 0 []", "C 1 [Policy.pdf]"]);
  // With three files to a page, "B" stands exactly on the border. It goes with the file after it,
  // not with the page before.
  expect(read(model, 1, 3)).toEqual(["B 0 []", "C 1 [Policy.pdf]"]);
});

test("a new folder behind all files is found on the last page", () => {
  const last = { id: 4, name: "z", file_count: 0 } as VaultFolder;
  const sorted = sortVaultFolders([last, ...folders.toReversed()]);
  const { fileSlots, emptiesBeforeFileIndex } = buildVaultListModel([], sorted, contents, "");
  const anchor = findAnchorForEmptyFolder(4, emptiesBeforeFileIndex);
  // The three files take the places 0 to 2, so "z" is anchored at 3, one past the last of them.
  expect([anchor, fileSlots.length]).toEqual([3, 3]);
  expect(findAnchorForEmptyFolder(1, emptiesBeforeFileIndex)).toBeNull();
  expect(read({ fileSlots, emptiesBeforeFileIndex }, 1, 2).at(-1)).toBe("z 0 []");
  // With 20 files, anchor 20 is drawn back to 19 and so lands on page 1, not on a page 2 that
  // doesn't exist.
  const pages = [20, 10, 9].map((at) => pageIndexForEmptyFolderAnchor(at, 20, 10));
  expect(pages).toEqual([1, 1, 0]);
  expect(pageIndexForEmptyFolderAnchor(0, 0, 10)).toBe(0);
});

test("says why a folder shows nothing, and opens one folder at a time", () => {
  const [full, empty] = folders as [VaultFolder, VaultFolder];
  expect(emptyFolderNote(full, "x")).toBe("No files match your search.");
  expect(emptyFolderNote(empty, "x")).toBe("This folder is empty.");
  const page = vaultListPage(modelFor(""), 0, 10);
  // Opening 1 closes 2 and 3, which are on the page, while 9 isn't on it and stays as it was.
  expect([...toggleVaultFolder(new Set([1, 9]), 1, page)].sort()).toEqual([2, 3, 9]);
  // Folder 1 was open here, so it is merely added to the closed ones.
  expect([...toggleVaultFolder(new Set([2]), 1, page)]).toEqual([2, 1]);
});
