/** Floats over every signed-in page when a new version is ready (to come). */
export function UpdatePill() {
  return null;
}
