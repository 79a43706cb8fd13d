/** Notes hold no tables: each row of a pasted one becomes a line, in which the cells keep a gap. */
import type { EditorState } from "@tiptap/pm/state";

const GAP = " \u00a0 ";

/** What begins on a line of its own, or ends one. */
const BREAKS =
  "br, hr, p, div, center, pre, blockquote, h1, h2, h3, h4, h5, h6, ul, ol, li, table, tbody, thead, tfoot, tr, td, th";

export function tablesAsLines(html: string, { state }: { state: EditorState }): string {
  if (!/<t[dh]\b/i.test(html)) return html;
  // Copied cells can come without their table.
  const whole = /<table\b/i.test(html) ? html : `<table>${html}</table>`;
  // In a document of its own, nothing of a strange text loads or runs.
  const made = new DOMParser().parseFromString(whole, "text/html");
  const isOneCell = made.querySelectorAll("td, th").length === 1;
  for (const table of made.querySelectorAll("table")) {
    const title = table.caption ? [lineOf(table.caption)] : [];
    table.replaceWith(...title, ...[...table.rows].flatMap(linesOf));
  }
  if (!isOneCell) {
    // Else its first and last line would run together with the words around the cursor.
    const { $from, $to } = state.selection;
    if ($from.parentOffset > 0) made.body.prepend(made.createElement("p"));
    if ($to.parentOffset < $to.parent.content.size) made.body.append(made.createElement("p"));
  }
  return made.documentElement.innerHTML;
}

function linesOf(row: HTMLTableRowElement): Element[] {
  const cells = [...row.cells].filter((cell) => cell.textContent.trim());
  // Mails lay out their text in tables, and what lies in such a cell has lines of its own.
  if (cells.some(hasSeveralLines) || cells.length < 2) return cells.map(lineOf);
  // In a "div" the space before its first word would stay.
  const line = row.ownerDocument.createElement("p");
  for (const cell of cells)
    line.append(line.hasChildNodes() ? GAP : "", ...withoutBreaks(cell).childNodes);
  return [line];
}

function hasSeveralLines(cell: Element): boolean {
  return cell.querySelectorAll("tr, li").length > 1;
}

function withoutBreaks(cell: Element): Element {
  for (const part of cell.querySelectorAll(BREAKS)) part.replaceWith(" ", ...part.childNodes, " ");
  return cell;
}

function lineOf(place: Element): Element {
  const line = place.ownerDocument.createElement("div");
  line.append(...place.childNodes);
  return line;
}
