import { existsSync, rmSync } from "node:fs";
import { rename } from "../core/platform/rename.mjs";

/**
 * Gives a new folder the place of an old one, which goes only then: a step that is refused leaves it.
 * @param {string} made
 * @param {string} place
 */
export function putInPlace(made, place) {
  const old = `${made}.old`;
  const isReplaced = existsSync(place);
  if (isReplaced) rename(place, old);
  try {
    rename(made, place);
  } catch (error) {
    if (isReplaced) rename(old, place);
    throw error;
  }
  try {
    rmSync(old, { recursive: true, force: true, maxRetries: 5 });
  } catch {} // Somebody still reads in it, and it's in nobody's way.
}
