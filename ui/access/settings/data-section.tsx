/** Where the household's data lies (to come). */
import { FutureSection } from "./future-section";

export function DataSection() {
  return <FutureSection title="Data storage" icon="folder" />;
}
