/** Plain stand-ins for screens that aren't built yet; each takes what its successor will take. */
export function UpdatePill() {
  return null;
}
