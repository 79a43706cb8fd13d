import { searchable } from "../../common/text";

/**
 * Where a path of a disk begins: "file:/", anything with a backslash, or a slash at a word's beginning.
 * The slashes of web addresses, dates and "and/or" begin none.
 */
const PATH_BEGINS = /file:\/|[^\s"'(]*\\|(?<![\w/:])\/+(?=[^\s/])|:\/(?=[^\s/])/i;

/**
 * A path names the person at the computer. Nobody can tell where one with blanks in it ends, so the
 * rest of the text goes with it.
 */
export function withoutPaths(text: string): string {
  const searched = searchable(text);
  const begin = searched.search(PATH_BEGINS);
  return begin < 0 ? searched : `${searched.slice(0, begin)}[path]`;
}
