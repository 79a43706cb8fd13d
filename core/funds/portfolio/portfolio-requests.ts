/** What the window asks about mutual funds. Failures answer fixed sentences; the log has the rest. */
import type { MessageFailure } from "../../../common/records/results";
import { logger } from "../../app/log";
import { answerOr, sentenceOf } from "../../app/refusal";
import type { Feature } from "../../app/requests";
import { DatabaseService, VAULT_CLOSED } from "../../store/database";
import {
  deleteByProfile,
  deleteFolio,
  deleteNonLinkedFolios,
  setFolioProfile,
  unlinkFolio,
} from "../folios/folio-changes";
import { getFolioGroupsForDelete, getFoliosForLink } from "../folios/folio-lists";
import { updateAllNavs } from "../prices/nav-update";
import { SchemeRepository } from "../store/schemes";
import { TransactionRepository } from "../store/transactions";
import { getAccountsSummary } from "./accounts";
import {
  getAnalyticsOverview,
  getDetailedView,
  getFolioTransactionsSummary,
  getInvestmentHistory,
  getPortfolioSummary,
  getRealizedPAndL,
  getSchemeHoldings,
} from "./portfolio";

const DELETION = "[MutualFundDeleteService]";
const LINKS = "[MutualFundFolioLinkService]";

const schemes = new SchemeRepository();
const transactions = new TransactionRepository();

const isLocked = () => !DatabaseService.getInstance().isOpen();

/** For requests whose answer has no place for a sentence: the request itself fails. */
function read<Answer>(subject: string, work: () => Answer): Answer {
  if (isLocked()) throw new Error(VAULT_CLOSED);
  try {
    return work();
  } catch (error) {
    logger.error(`Error getting ${subject}:`, error);
    throw new Error(`Failed to load ${subject}.`);
  }
}

function whenOpen<Answer>(
  refusal: string,
  failure: string,
  work: () => Answer,
): Answer | MessageFailure {
  const refuse = (message: string): MessageFailure => ({ success: false, message });
  if (isLocked()) return refuse(VAULT_CLOSED);
  return answerOr<Answer | MessageFailure>(work, failure, (error) =>
    refuse(sentenceOf(error, refusal)),
  );
}

const fetched = <Payload extends object>(what: string, logged: string, work: () => Payload) =>
  whenOpen(
    `An unexpected error occurred while fetching ${what}.`,
    `Failed to get ${logged}:`,
    () => ({ success: true as const, ...work() }),
  );

const listed = <Item>(refusal: string, failure: string, work: () => Item[]) =>
  whenOpen(refusal, failure, () => ({ success: true as const, data: work() }));

export const fundPortfolio: Feature = {
  requests: {
    mutualFunds: {
      getAccountsSummary: () => read("accounts summary", getAccountsSummary),
      getFolioTransactionsSummary: (folioId) =>
        read("folio transactions summary", () => getFolioTransactionsSummary(folioId)),
      getRealizedPAndL: (folioIds) => read("realized P&L data", () => getRealizedPAndL(folioIds)),
      getRecentTransactions: (query) =>
        read("recent transactions", () => transactions.getRecentTransactions(query)),
      getInvestmentHistory: (query) =>
        read("investment history", () => getInvestmentHistory(query?.folioIds ?? [])),
      getAnalyticsOverview: (query) =>
        read("analytics overview", () => getAnalyticsOverview(query?.folioIds ?? [])),
      getSchemeHoldings: (query) =>
        read("scheme holdings", () => getSchemeHoldings(query?.isin ?? "", query?.folioIds ?? [])),

      getPortfolioSummary: (accounts) =>
        fetched("portfolio summary", "portfolio summary", () => ({
          data: getPortfolioSummary(accounts),
        })),
      getDetailedView: ({ selectedAccounts, viewType }) =>
        fetched(`the ${viewType} view`, `detailed view for ${viewType}`, () => ({
          data: getDetailedView(selectedAccounts, viewType),
        })),
      getLatestNavDate: () =>
        fetched("the latest NAV date", "latest NAV date", () => ({
          date: schemes.getLatestNavDate(),
        })),
      getLatestUpdateTime: () =>
        fetched("the latest update time", "latest update time", () => ({
          date: schemes.getLatestUpdateTime(),
        })),
      updateAllNavs,

      getFolioGroupsForDelete: () =>
        listed(
          "Failed to load folio groups for delete.",
          `${DELETION} getFolioGroupsForDelete failed`,
          getFolioGroupsForDelete,
        ),
      deleteFolio: (folioId) =>
        whenOpen("Failed to delete folio.", `${DELETION} deleteFolio id=${folioId} failed`, () =>
          deleteFolio(folioId),
        ),
      deleteByProfile: (profileId) =>
        whenOpen(
          "Failed to delete folios for family member.",
          `${DELETION} deleteByProfile id=${profileId} failed`,
          () => deleteByProfile(profileId),
        ),
      deleteNonLinkedFolios: () =>
        whenOpen(
          "Failed to delete unlinked folios.",
          `${DELETION} deleteNonLinkedFolios failed`,
          deleteNonLinkedFolios,
        ),
      getFoliosForLink: (accounts) =>
        listed("Failed to load folios for link.", `${LINKS} getFoliosForLink failed`, () =>
          getFoliosForLink(accounts),
        ),
      setFolioProfile: (folioId, profileId) =>
        whenOpen(
          "Failed to link folio to family member.",
          `${LINKS} setFolioProfile folio=${folioId} failed`,
          () => setFolioProfile(folioId, profileId),
        ),
      unlinkFolio: (folioId) =>
        whenOpen("Failed to unlink folio.", `${LINKS} unlinkFolio folio=${folioId} failed`, () =>
          unlinkFolio(folioId),
        ),
    },
  },
};
