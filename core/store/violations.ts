/**
 * Tells the rules of the tables apart that the database refuses to break. Only the engine's words do:
 * a delete that a reference forbids has the same code as whatever a trigger forbids.
 */

/** There is such a row already. */
export function isUniqueViolation(error: unknown): boolean {
  return error instanceof Error && /unique constraint failed/i.test(error.message);
}

/** Another row names this one, or the one that this row names doesn't exist. */
export function isForeignKeyViolation(error: unknown): boolean {
  return error instanceof Error && /foreign key constraint failed/i.test(error.message);
}
