/** Tells the rules of the tables apart that the database refuses to break. */

/** There is such a row already. */
export function isUniqueViolation(error: unknown): boolean {
  return error instanceof Error && /unique constraint failed/i.test(error.message);
}

/** Another row names this one, or the one that this row names doesn't exist. */
export function isForeignKeyViolation(error: unknown): boolean {
  return error instanceof Error && /foreign key constraint failed/i.test(error.message);
}
