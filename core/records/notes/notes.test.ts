/*
 * Drives the notes through the service that the window calls, against a fresh test vault for each
 * test. Refusals are compared as whole answers, so their wording is part of what is checked. Ids
 * are written out as numbers, because the first note of a new vault gets 1. The database itself is
 * used only to set up what the service has no request for: an old timestamp and a failing insert.
 */
import { beforeEach, expect, it } from "vitest";
import type { Note } from "../../../common/records/notes";
import type { RecordResult } from "../../../common/records/results";
import type { Connection } from "../../store/connection";
import { openTestVault } from "../../store/test-vault";
import { NoteService } from "./note-service";

type Answer = RecordResult<{ note: Note }>;

let db: Connection;

beforeEach(async () => {
  db = (await openTestVault()).database.getDatabase();
});

/**
 * The service's answers have a wider type; these casts let the tests read them as results with a
 * note.
 */
const create = (title: string, body?: string) => NoteService.create({ title, body }) as Answer;
const update = (id: number, changes: object) => NoteService.update(id, changes) as Answer;
const titles = () => (NoteService.list() as Note[]).map(({ title }) => title).join(" ");
const refusal = (error: string) => ({ success: false, error });

it("there are ten at most", () => {
  // The titles are "1" to "10", since no two notes may share one.
  for (let number = 1; number <= 10; number++) expect(create(`${number}`).success).toBe(true);
  const full = refusal("You can have at most 10 notes. Delete one to add another.");
  expect(create("11")).toEqual(full);
  // The second delete finds no row: it isn't a success, but no error is told either.
  expect([NoteService.delete(3), NoteService.delete(3)]).toEqual([
    { success: true },
    { success: false },
  ]);
  // The delete made room for exactly one more.
  expect(create("11")).toMatchObject({ success: true });
  expect(create("12")).toEqual(full);
});

it("each has a title of its own, and a body that stays byte for byte", () => {
  // The blanks and the line break at the ends are there on purpose: a title is trimmed, a body
  // must not be.
  const body = ' {"type": "doc"}\n';
  expect(create("  Bank locker ", body)).toMatchObject({ note: { title: "Bank locker", body } });
  expect(create("Keys")).toMatchObject({ note: { body: "" } });
  const used = refusal("This title is already in use.");
  // Both ways to a used title are tried, a new note and a new name for "Keys", each in other
  // letter case than "Bank locker".
  expect([create("BANK locker"), update(2, { title: "bank LOCKER" })]).toEqual([used, used]);
  const untitled = refusal("Please enter a title.");
  // Null for a title is no way to leave it out; it is refused like a blank one.
  expect([create(" "), update(1, { title: "" }), update(1, { title: null })]).toEqual(
    Array(3).fill(untitled),
  );
  const gone = refusal("This note is no longer available. Please try again.");
  expect([update(9, { title: "a" }), NoteService.pin(9), NoteService.unpin(9)]).toEqual(
    Array(3).fill(gone),
  );
});

it("the same draft sent twice makes one note, which keeps its text under a refused title", () => {
  const send = (title: string, body: string) => NoteService.create({ title, body, draft: "one" });
  create("Locker");
  send("Keys", "under");
  // Id 2 again: the second sending changed the note that the first one made.
  expect(send("Keys of the flat", "under the")).toMatchObject({ note: { id: 2 } });
  // The title belongs to the first note, so the answer is a refusal, yet the new body has been
  // stored before the title was tried. The list below shows both.
  expect(send("Locker", "under the mat")).toEqual(refusal("This title is already in use."));
  expect(NoteService.list()).toMatchObject([
    { title: "Locker" },
    { title: "Keys of the flat", body: "under the mat" },
  ]);
});

it("a change touches only what it names", () => {
  create("Keys", "under the mat");
  const before = "2025-01-01 00:00:00";
  // The database's clock counts in seconds, so a change right after creating might not show; a
  // date in the past makes it plain.
  db.exec(`UPDATE notes SET updated_at = '${before}'`);
  // An empty change doesn't even touch the timestamp.
  expect(update(1, {})).toMatchObject({ note: { updated_at: before } });
  expect(update(1, { title: "Spare keys" })).toMatchObject({
    note: {
      title: "Spare keys",
      body: "under the mat",
      updated_at: expect.not.stringMatching(before),
    },
  });
  // Null empties the body, while the title, which isn't named, stays.
  expect(update(1, { body: null })).toMatchObject({ note: { title: "Spare keys", body: "" } });
});

it("only one is pinned, and an order names all others", () => {
  for (const title of ["a", "b", "c", "d"]) create(title);
  NoteService.pin(1);
  expect(NoteService.pin(2)).toMatchObject({ note: { title: "b", is_pinned: 1 } });
  expect(titles()).toBe("b a c d");
  const wrong = refusal("Unable to save. Please try again.");
  // With b (2) pinned, the others are 1, 3 and 4. The lists leave one out, name the pinned one,
  // repeat one in place of another, repeat one on top, and name none.
  for (const ids of [[4, 3], [4, 3, 2], [4, 3, 3], [4, 3, 1, 1], []])
    expect(NoteService.reorder(ids), String(ids)).toEqual(wrong);
  expect(titles()).toBe("b a c d");
  // Now d has place 0, c 1 and a 2, while b keeps its 1 from before.
  expect(NoteService.reorder([4, 3, 1])).toEqual({ success: true });
  expect(titles()).toBe("b d c a");
  // Back at its place, which another one has by now too.
  NoteService.unpin(2);
  // b and c both have place 1, and the lower id goes first.
  expect(titles()).toBe("d b c a");

  // Only b is left, and once it is pinned there is nothing to put in order: an empty list is then
  // complete, and any id is too many.
  for (const id of [1, 3, 4]) NoteService.delete(id);
  NoteService.pin(2);
  expect(NoteService.reorder([])).toEqual({ success: true });
  expect(NoteService.reorder([2])).toEqual(refusal("Nothing to reorder."));
});

it("the database's own words stay in the log", () => {
  // The trigger makes every insert fail with a text of its own, which mustn't turn up in the
  // answer.
  db.exec("CREATE TRIGGER full BEFORE INSERT ON notes BEGIN SELECT RAISE(ABORT, 'secret'); END");
  expect(create("a")).toEqual(refusal("Unable to save. Please try again."));
});
