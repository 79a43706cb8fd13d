import { existsSync, rmSync } from "node:fs";
import { rename } from "../core/platform/rename.mjs";

/** A virus scanner, or what copies the folder to a cloud, reads all of a fresh build. */
const PATIENCE_MS = 60_000;

/**
 * Gives a new folder the place of an old one, which goes only then: a step that is refused leaves it.
 * @param {string} made
 * @param {string} place
 */
export function putInPlace(made, place) {
  const old = `${made}.old`;
  const isReplaced = existsSync(place);
  if (isReplaced) rename(place, old, PATIENCE_MS);
  try {
    rename(made, place, PATIENCE_MS);
  } catch (error) {
    if (isReplaced) rename(old, place, PATIENCE_MS);
    throw error;
  }
  try {
    rmSync(old, { recursive: true, force: true, maxRetries: 5 });
  } catch {} // Somebody still reads in it, and it's in nobody's way.
}
