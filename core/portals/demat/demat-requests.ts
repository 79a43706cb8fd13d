/** What the window asks about shares. Failures answer fixed sentences; the log has the rest. */
import { BackgroundEvent } from "../../../common/events";
import type { MessageFailure } from "../../../common/records/results";
import { logger } from "../../app/log";
import { answerOr, Refusal, sentenceOf } from "../../app/refusal";
import type { Feature } from "../../app/requests";
import { staySignedInDuring } from "../../keys/stay-signed-in";
import { provideDailyServices } from "../../notices/daily-updates";
import { EventBroadcaster } from "../../notices/event-broadcaster";
import { DatabaseService, VAULT_CLOSED } from "../../store/database";
import { NOT_UPDATED, resultOf, updateEquityPrices } from "../prices/price-update";
import { deleteDpAccount, setDpProfile, unlinkDp } from "./account-changes";
import { subscribeToCaptures } from "./capture-subscriber";
import {
  getDematAccountsSummary,
  getDpAccountView,
  getDpsForLink,
  getLatestCloseDate,
  getLatestSyncTime,
  getPortfolioSummary,
  getStockView,
} from "./portfolio";

const NO_VAULT =
  "Database connection is not available. Please ensure you are properly authenticated.";

function requireVault(otherwise = NO_VAULT): void {
  if (!DatabaseService.getInstance().isOpen()) throw new Refusal(otherwise);
}

function whenOpen<Answer>(
  refusal: string,
  closed: string,
  work: () => Answer,
): Answer | MessageFailure {
  return answerOr<Answer | MessageFailure>(
    () => {
      requireVault(closed);
      return work();
    },
    `demat: ${refusal}`,
    (error) => ({ success: false, message: sentenceOf(error, refusal) }),
  );
}

function answerDate(read: () => string | null) {
  return answerOr(
    () => {
      requireVault();
      return { success: true, date: read() };
    },
    "demat: a date could not be read",
    () => ({ success: false, date: null }),
  );
}

export const demat: Feature = {
  requests: {
    demat: {
      /** Its answer has no place for a sentence: the request itself fails. */
      getAccountsSummary() {
        try {
          requireVault();
          return getDematAccountsSummary();
        } catch (error) {
          logger.error("demat: the accounts could not be loaded", error);
          throw new Error(sentenceOf(error, "Failed to load demat accounts."));
        }
      },
      getDpsForLink: (identifiers) =>
        whenOpen("Failed to load demat accounts for link.", VAULT_CLOSED, () => ({
          success: true,
          data: getDpsForLink(identifiers),
        })),
      setDpProfile: (dpId, profileId) =>
        whenOpen("Failed to link demat account to family member.", VAULT_CLOSED, () =>
          setDpProfile(dpId, profileId),
        ),
      unlinkDp: (dpId) =>
        whenOpen("Failed to unlink demat account.", VAULT_CLOSED, () => unlinkDp(dpId)),

      getStockPortfolioSummary: (dpIds) =>
        whenOpen("Failed to load stock portfolio summary.", NO_VAULT, () => ({
          success: true,
          data: getPortfolioSummary(dpIds),
        })),
      getStockDetailedView({ dpIds, viewType }) {
        const view = whenOpen(`Failed to load stock ${viewType} view.`, NO_VAULT, () => ({
          success: true as const,
          data: viewType === "Stock" ? getStockView(dpIds) : getDpAccountView(dpIds),
        }));
        return view.success ? view : { ...view, data: [] };
      },
      getStockLatestCloseDate: () => answerDate(getLatestCloseDate),
      getStockLatestSyncTime: () => answerDate(getLatestSyncTime),

      deleteDpAccount: (dpId) =>
        whenOpen("Failed to delete DP account.", NO_VAULT, () => {
          deleteDpAccount(dpId);
          return { success: true };
        }),
      async updateEquityPrices() {
        try {
          requireVault();
          const result = await staySignedInDuring(updateEquityPrices);
          const events = EventBroadcaster.getInstance();
          events.broadcast(BackgroundEvent.STOCK_PRICE_UPDATE_COMPLETE, result);
          return result;
        } catch (error) {
          logger.error("demat: the prices could not be updated", error);
          return resultOf(false, NOT_UPDATED);
        }
      },
    },
  },
  start() {
    provideDailyServices({ updateEquityPrices });
    subscribeToCaptures();
  },
};
