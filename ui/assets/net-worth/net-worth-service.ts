/** Asks for the household's balance: of all family accounts, or of exactly those selected. */
import {
  breakdownOf,
  type NetWorthBucket,
  type NetWorthSnapshot,
} from "../../../common/records/net-worth";
import { buildFacade, messageFailure } from "../../shell/bridge/facade";

const none = { count: 0 };

/** For a page outside the application. */
const emptyPageData: { buckets: NetWorthBucket[]; snapshot: NetWorthSnapshot } = {
  buckets: [],
  snapshot: {
    version: 1,
    meta: { computedAt: new Date().toISOString(), lastUpdated: null },
    totals: {
      netWorth: 0,
      totalAssets: 0,
      totalLiabilities: 0,
      totalLifeCover: 0,
      marketDayChange: null,
    },
    breakdown: {
      ...breakdownOf(() => 0),
      vault: { notes: none, documents: none, passwords: none },
    },
    pinnedNote: null,
  },
};

export const { getSnapshot: fetchNetWorthSnapshot } = buildFacade(
  "NetWorthService",
  (api) => api.netWorth,
  {
    getSnapshot: {
      fails: messageFailure("Failed to load net worth"),
      outside: { success: true, data: emptyPageData },
    },
  },
);
