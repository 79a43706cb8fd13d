/** Demat accounts, their holdings and the prices of these. */
import type { EquityPriceUpdateResult } from "../../../common/records/stocks";
import { buildFacade, messageFailure, notInWeb, rethrow } from "../../shell/bridge/facade";

/**
 * A full result with all counts at zero, so a caller can read the numbers without checking for
 * success first.
 */
const noPrices = (message: string): EquityPriceUpdateResult => ({
  success: false,
  inserted: 0,
  updated: 0,
  errored: 0,
  notFound: 0,
  message,
});

/**
 * Each call names its answer for a failure and for the web, where there is no desktop bridge. On
 * the web, reads succeed with nothing in them, while calls that change something refuse. The
 * accounts summary returns a bare list with no room for an error, so its failure is thrown on to
 * the caller.
 */
export const stocksService = buildFacade("StocksService", (api) => api.demat, {
  getAccountsSummary: { fails: rethrow, outside: [] },
  getDpsForLink: {
    fails: messageFailure("Failed to load demat accounts for link."),
    outside: { success: true, data: [] },
  },
  setDpProfile: {
    fails: messageFailure("Failed to link demat account to family member."),
    outside: notInWeb,
  },
  unlinkDp: { fails: messageFailure("Failed to unlink demat account."), outside: notInWeb },
  getStockPortfolioSummary: {
    fails: messageFailure("Failed to load portfolio summary."),
    outside: {
      success: true,
      data: {
        totalValue: null,
        totalHoldingsCount: 0,
        latestCloseDate: null,
        lastSyncedAt: null,
        latestPriceUpdatedAt: null,
        dayChange: null,
      },
    },
  },
  getStockDetailedView: {
    // The empty list is added so that `data` is an array after a failure too.
    fails: (error) => ({
      ...messageFailure("Failed to load detailed view.")(error),
      data: [],
    }),
    outside: { success: true, data: [] },
  },
  getStockLatestCloseDate: {
    // Tells a failure from "no date yet", which is a success with null.
    fails: () => ({ success: false, date: null }),
    outside: { success: true, date: null },
  },
  getStockLatestSyncTime: {
    fails: () => ({ success: false, date: null }),
    outside: { success: true, date: null },
  },
  updateEquityPrices: {
    // The reason itself is dropped for a fixed sentence, unlike the calls that use
    // `messageFailure`.
    fails: () => noPrices("Prices could not be updated. Please try again."),
    outside: noPrices(notInWeb.message),
  },
  deleteDpAccount: { fails: messageFailure("Failed to delete DP account."), outside: notInWeb },
});
