/**
 * The text of notes, of a record's notes field and of messages to support: a rich-text document kept
 * as JSON text. Older texts can be plain.
 */
import type { Note } from "./records/notes";

/** What the editor gives for a document without text; notes are seeded with it and compared to it. */
export const EMPTY_NOTE_DOC_JSON = '{"type":"doc","content":[{"type":"paragraph"}]}';

export const NOTES_MAX_COUNT = 10;

export function isNoteDocumentJson(text: string): boolean {
  return asNode(parse(text)).type === "doc";
}

export function plainTextToNoteDocJson(text: string): string {
  const trimmed = text.trim();
  if (!trimmed) return EMPTY_NOTE_DOC_JSON;
  const paragraph = (line: string) => ({
    type: "paragraph",
    content: line ? [{ type: "text", text: line }] : [],
  });
  return JSON.stringify({ type: "doc", content: trimmed.split(/\r?\n/).map(paragraph) });
}

/** What the editor starts with for any stored text. */
export function normalizeNoteBodyForEditor(body: string | null | undefined): string {
  if (!body?.trim()) return EMPTY_NOTE_DOC_JSON;
  return isNoteDocumentJson(body) ? body : plainTextToNoteDocJson(body);
}

/** What is stored of the editor's document: nothing for one without visible text. */
export function noteBodyForStorage(body: string): string | null {
  return isNoteBodyEmpty(body) ? null : body.trim();
}

/** Ask it of the editor's document: a plain "1200" is JSON too, but of a document without text. */
export function isNoteBodyEmpty(body: string | null | undefined): boolean {
  return !getNoteBodySearchText(body).trim();
}

export function getNoteBodySearchText(body: string | null | undefined): string {
  if (!body?.trim()) return "";
  const root = parse(body);
  return root === undefined ? body : textsIn([root]).join(" ");
}

/** The query comes trimmed and in lower case. */
export function noteMatchesSearch({ title, body }: Pick<Note, "title" | "body">, query: string) {
  return (
    title.toLowerCase().includes(query) || getNoteBodySearchText(body).toLowerCase().includes(query)
  );
}

const LINES = ["paragraph", "heading", "listItem", "taskItem", "codeBlock"];

/** For readers without rich text: a line for each paragraph, heading and entry of a list. */
export function noteDocToPlainText(body: string | null | undefined): string {
  if (!body?.trim()) return "";
  const root = parse(body);
  return (root === undefined ? body : linesBelow(root).join("\n")).trim();
}

function linesBelow(value: unknown): string[] {
  const { content } = asNode(value);
  if (!Array.isArray(content)) return [];
  return content.flatMap((child) => {
    const { type } = asNode(child);
    if (LINES.includes(type as string)) return textsIn([child]).join("");
    return type === "horizontalRule" ? "---" : linesBelow(child);
  });
}

/** The texts in these nodes and below, in their order. Where only the formatting changes, one goes on. */
function textsIn(nodes: unknown[]): string[] {
  const texts: string[] = [];
  let goesOn = false;
  for (const node of nodes) {
    const { type, text, content } = asNode(node);
    const own = type === "text" && typeof text === "string" ? text : undefined;
    if (own !== undefined) texts.push(goesOn ? texts.pop() + own : own);
    if (Array.isArray(content)) texts.push(...textsIn(content));
    goesOn = own !== undefined;
  }
  return texts;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Whatever isn't a node has none of these. */
function asNode(value: unknown): { type?: unknown; text?: unknown; content?: unknown } {
  return typeof value === "object" && value !== null ? value : {};
}
