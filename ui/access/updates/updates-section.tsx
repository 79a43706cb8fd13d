/** Settings: whether this is the newest version (to come). */
import { FutureSection } from "../settings/future-section";

export function UpdatesSection() {
  return <FutureSection title="Updates" icon="download" />;
}
