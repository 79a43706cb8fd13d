/** What a failure says of itself; anything can be thrown. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** The same for answers, which are never without a word. */
export function messageOrUnknown(error: unknown): string {
  return (error instanceof Error && error.message) || "Unknown error";
}
