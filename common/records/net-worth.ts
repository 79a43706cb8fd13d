/** The household's balance on one page. Amounts are rupees. */
import type { Identified } from "../family-accounts";
import type { AccountSummaryBucket, DayChange } from "./household";
import type { MessageResult } from "./results";

interface Value {
  marketValue: number;
}
interface Cover {
  coverAmount: number;
}
interface Count {
  count: number;
}
interface Debt {
  outstanding: number;
}

export interface NetWorthSnapshot {
  version: 1;
  meta: { computedAt: string; lastUpdated: string | null };
  totals: {
    netWorth: number;
    totalAssets: number;
    totalLiabilities: number;
    totalLifeCover: number;
    marketDayChange: Pick<DayChange, "valueChange" | "percentage" | "partial"> | null;
  };
  breakdown: {
    assets: {
      mutualFunds: Value;
      stocks: Value;
      retirement: Value;
      deposits: Value;
      realEstate: Value;
      goldSilver: Value;
      vehicles: Value;
      misc: Value;
    };
    insurance: { life: Cover; health: Cover; vehicle: Cover };
    vault: { notes: Count; documents: Count; passwords: Count };
    liabilities: { home: Debt; personal: Debt; vehicle: Debt; credit: Debt; other: Debt };
  };
  pinnedNote: { id: number; title: string; text: string; updatedAt: string | null } | null;
}

/** One family account over all products, as the page's filter offers it. */
export interface NetWorthBucket extends AccountSummaryBucket, Identified {
  /** The account's own net worth, as short rupee text. */
  secondaryLabel: string;
}

export interface NetWorthRequests {
  /** Without a selection all accounts count, with an empty one none. */
  getSnapshot(
    accounts?: string[],
  ): MessageResult<{ data: { buckets: NetWorthBucket[]; snapshot: NetWorthSnapshot } }>;
}
