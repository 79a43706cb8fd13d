/** After which time the vault locks itself (to come). */
import { FutureSection } from "./future-section";

export function SecuritySection() {
  return <FutureSection title="Security" icon="shield" />;
}
