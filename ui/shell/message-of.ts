/** What a failure says of itself; `otherwise` for anything that is no failure. */
export function messageOf(failure: unknown, otherwise = ""): string {
  return failure instanceof Error ? failure.message : otherwise;
}
