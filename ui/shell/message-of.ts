/** What a failure says of itself; nothing when it has no words. */
export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : "";
}
