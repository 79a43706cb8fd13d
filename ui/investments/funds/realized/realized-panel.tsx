/** What a set of folios has brought in through redemptions and dividends, month by month. */
import type { RealizedPAndLContext } from "./realized-context";

interface RealizedPAndLPanelProps {
  folioIds: readonly number[];
  active: boolean;
  context?: RealizedPAndLContext;
  variant?: "embedded" | "modal";
}

export function RealizedPAndLPanel({ folioIds }: RealizedPAndLPanelProps) {
  return <section>{folioIds.length}</section>;
}
