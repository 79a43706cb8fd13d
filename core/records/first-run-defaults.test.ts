import { beforeEach, expect, it } from "vitest";
import type { DatabaseService } from "../store/database";
import { openTestVault } from "../store/test-vault";
import { createFolder } from "./documents/folder-service";
import { ensureFirstRunDefaults } from "./first-run-defaults";
import { NoteService } from "./notes/note-service";
import { getPageSummary } from "./vault-summary";

let database: DatabaseService;

beforeEach(async () => {
  ({ database } = await openTestVault());
});

const column = (sql: string) => database.getDatabase().prepare(sql).pluck().all();
const folders = () => column("SELECT sort_order || ' ' || name FROM document_folders ORDER BY id");
const notes = () => column("SELECT is_pinned || ' ' || title || ' ' || body FROM notes");

it("a new vault begins with folders, notes and logins, and only once", () => {
  ensureFirstRunDefaults();
  const version = database.getCurrentVersion();
  ensureFirstRunDefaults();
  expect(database.getCurrentVersion()).toBe(version);
  expect(folders()).toEqual([
    "0 Health Insurance",
    "1 Life Insurance",
    "2 Property Documents",
    "3 Vehicles Documents",
  ]);
  const empty = '{"type":"doc","content":[{"type":"paragraph"}]}';
  expect(notes()).toEqual([
    `1 Important contact details & instructions ${empty}`,
    `0 Bank locker details ${empty}`,
  ]);
  expect(column("SELECT title || ' ' || source FROM credentials")).toEqual([
    "Laptop password bootstrap",
    "ATM card PIN bootstrap",
    "Mobile PIN bootstrap",
  ]);
  expect(getPageSummary()).toEqual({
    success: true,
    summary: { notesCount: 2, documentsCount: 0, passwordsCount: 3 },
  });
});

it("what the user made himself stays as it is", () => {
  createFolder("life insurance");
  database.getDatabase().exec("UPDATE document_folders SET name = 'LIFE insurance'");
  database.getDatabase().exec("INSERT INTO credentials (title) VALUES ('atm card pin')");
  for (let number = 0; number < 9; number++) NoteService.create({ title: `${number}` });
  NoteService.pin(1);
  ensureFirstRunDefaults();
  expect(folders()).toHaveLength(4);
  expect(folders()[0]).toBe("0 LIFE insurance");
  expect(column("SELECT title FROM credentials")).toHaveLength(3);
  expect(notes()).toHaveLength(10);
  expect(column("SELECT title FROM notes WHERE is_pinned")).toEqual(["0"]);
});
