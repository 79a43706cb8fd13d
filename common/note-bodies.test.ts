/*
 * Checks how a note's text passes between its stored form and the editor, the search and readers
 * without rich text. The small builders below make the JSON text of documents, which the cases
 * hand to the functions as stored bodies. Results are compared as exact strings, so the order of
 * keys in the builders matters as much as their values.
 */
import { expect, test } from "vitest";
import {
  EMPTY_NOTE_DOC_JSON,
  getNoteBodySearchText,
  isNoteBodyEmpty,
  normalizeNoteBodyForEditor,
  noteBodyForStorage,
  noteDocToPlainText,
  noteMatchesSearch,
} from "./note-bodies";

/**
 * Takes unknown content so that cases can also put in things that aren't nodes, such as null or a
 * bare string.
 */
const document = (...content: unknown[]) => JSON.stringify({ type: "doc", content });
/**
 * Called without texts it gives an empty content list, as a blank line of plain text does; the
 * empty document's paragraph has no content key at all.
 */
const paragraph = (...texts: string[]) => ({
  type: "paragraph",
  content: texts.map((text) => ({ type: "text", text })),
});

// Plain text is trimmed as a whole and then split, so spaces beside an inner line break stay.
// "1200" and {"type":"other"} parse as JSON but aren't documents, so they open as text. A real
// document comes back untouched, even with its leading space.
test.each([
  [null, EMPTY_NOTE_DOC_JSON],
  [" \n ", EMPTY_NOTE_DOC_JSON],
  ["Locker 12", document(paragraph("Locker 12"))],
  ["  one  two \r\n\n three ", document(paragraph("one  two "), paragraph(), paragraph(" three"))],
  ["1200", document(paragraph("1200"))],
  ['{"type":"other"}', document(paragraph('{"type":"other"}'))],
  [` ${document(paragraph("x"))}`, ` ${document(paragraph("x"))}`],
])("the editor opens %j as %s", (stored, opened) => {
  expect(normalizeNoteBodyForEditor(stored)).toBe(opened);
});

test("a document without visible text is stored as nothing", () => {
  // "12" counts as blank because it parses to a number, which has no text nodes.
  const blank = [EMPTY_NOTE_DOC_JSON, document(paragraph(" "), paragraph()), "", "  ", "12"];
  expect(blank.map(noteBodyForStorage)).toEqual(blank.map(() => null));
  expect(isNoteBodyEmpty(undefined)).toBe(true);
  const written = document(paragraph(), paragraph("PIN is at Ravi's"));
  expect(noteBodyForStorage(` ${written}\n`)).toBe(written);
});

test("a search looks through the title and every text of the body", () => {
  const list = { type: "bulletList", content: [{ type: "listItem", content: [paragraph("c")] }] };
  // As when only its beginning is bold.
  const word = paragraph("Tax", "es");
  // The two halves of "Taxes" join because text nodes follow each other directly. The last three
  // entries add nothing: a text that isn't a string, an array and a bare string.
  const body = document(word, list, { type: "text", text: 5 }, [], "no node");
  expect(getNoteBodySearchText(body)).toBe("Taxes c");
  const lines = paragraph("Locker", "12");
  // The break between the texts ends the run, so they are joined by a space; side by side they
  // would read "Locker12".
  lines.content.splice(1, 0, { type: "hardBreak" } as never);
  expect(getNoteBodySearchText(document(lines))).toBe("Locker 12");
  expect(getNoteBodySearchText("{plain")).toBe("{plain");
  expect(noteMatchesSearch({ title: "Income TAX", body: "" }, "tax")).toBe(true);
  expect(noteMatchesSearch({ title: "Locker", body }, "taxes")).toBe(true);
  // The word stands in the JSON as a node type, and only texts are searched.
  expect(noteMatchesSearch({ title: "Locker", body }, "paragraph")).toBe(false);
});

test("for readers without rich text a document has a line for each part", () => {
  const rule = { type: "horizontalRule" };
  const entry = (...content: unknown[]) => ({ type: "listItem", content });
  const list = (...content: unknown[]) => ({ type: "bulletList", content });
  const heading = { ...paragraph("Sync ", "fails"), type: "heading" };
  const two = list(entry(paragraph("on Monday")), entry(paragraph("after a restart")));
  expect(noteDocToPlainText(document(heading, two, rule))).toBe(
    "Sync fails\non Monday\nafter a restart\n---",
  );
  const code = { ...paragraph("at line 3\nat line 9"), type: "codeBlock" };
  // An entry takes all the text below it into its one line, so the inner "b" follows "a" without a
  // gap. A quote isn't a line itself, and its paragraphs keep theirs, the blank one too.
  const nested = list(entry(paragraph("a"), list(entry(paragraph("b")))));
  const quote = { type: "blockquote", content: [paragraph("c"), paragraph(), paragraph("d")] };
  expect(noteDocToPlainText(document(null, code, nested, quote, paragraph()))).toBe(
    "at line 3\nat line 9\nab\nc\n\nd",
  );
  expect([undefined, " ", " plain ", "[]"].map(noteDocToPlainText)).toEqual(["", "", "plain", ""]);
});
