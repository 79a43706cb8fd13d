/** Versions, and the way to support (to come). */
import { FutureSection } from "./future-section";

export function AboutSection() {
  return <FutureSection title="About Zelvanti" icon="info" />;
}
