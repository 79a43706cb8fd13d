/** Tells "there is one already" from every other way in which the database refuses a row. */
export function isUniqueViolation(error: unknown): boolean {
  return error instanceof Error && /unique constraint failed/i.test(error.message);
}
