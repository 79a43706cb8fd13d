/** What the mutual-fund screens ask the core for. Every answer and failure arrives as it is. */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import type { MessageFailure } from "../../../common/records/results";
import { buildFacade } from "../../shell/bridge/facade";

/**
 * Taken from the bridge's own type, so a method renamed there fails to compile here.
 */
type FundsApi = BridgeApi["mutualFunds"];
/**
 * What a method's promise resolves to. Needed where an empty object is cast to a full answer: the
 * compiler then no longer notices absent fields, so readers have to cope with them, as `isEmpty`
 * on the funds page does.
 */
type AnswerOf<Name extends keyof FundsApi> = Awaited<ReturnType<FundsApi[Name]>>;

/**
 * Shared by the calls that delete, link or unlink folios: they report a failure, so no screen
 * takes them for done.
 */
const notInWebView: MessageFailure = { success: false, message: "Not available in web view." };
/**
 * Read once when the module loads, so both answers below tell the same moment. The first ten
 * characters are the day in UTC: "2024-03-01T09:30:00.000Z" gives "2024-03-01".
 */
const now = new Date().toISOString();

/**
 * Each entry names a method of the bridge, and `outside` is its answer in the web view. Those
 * answers have the shape of real ones, so screens need no branch of their own: lists are empty and
 * totals zero.
 */
export const mutualFundsService = buildFacade("MutualFundsService", (api) => api.mutualFunds, {
  getAccountsSummary: { outside: [] },
  getPortfolioSummary: {
    outside: { success: true, data: {} } as AnswerOf<"getPortfolioSummary">,
  },
  getDetailedView: { outside: { success: true, data: [] } },
  updateAllNavs: { outside: { success: true, message: "Mock NAV update successful." } },
  getLatestNavDate: { outside: { success: true, date: now.slice(0, 10) } },
  getLatestUpdateTime: { outside: { success: true, date: now } },
  getFolioTransactionsSummary: { outside: {} as AnswerOf<"getFolioTransactionsSummary"> },
  getRealizedPAndL: {
    outside: {
      summary: {} as AnswerOf<"getRealizedPAndL">["summary"],
      financialYearBreakdown: [],
      foliosWithOpeningBalances: [],
    },
  },
  getRecentTransactions: { outside: { rows: [], totalCount: 0, availableTypes: [] } },
  getAnalyticsOverview: {
    outside: {
      attention: { regularPlans: null, missingNominees: null },
      allClear: true,
      topHoldings: { totalMarketValue: 0, navAsOf: null, items: [] },
    },
  },
  getSchemeHoldings: { outside: null },
  getInvestmentHistory: {
    outside: {
      hasData: false,
      foliosWithOpeningBalances: [],
      lastTwelveMonths: {
        totalInvested: 0,
        totalRedeemed: 0,
        avgMonthlyInvestment: 0,
        monthsWithInvestment: 0,
        monthsInWindow: 0,
        periodStart: "",
        periodEnd: "",
        monthlyBreakdown: [],
      },
      netInvestmentTimeline: null,
    },
  },
  getFolioGroupsForDelete: { outside: { success: true, data: [] } },
  getFoliosForLink: { outside: { success: true, data: [] } },
  deleteFolio: { outside: notInWebView },
  deleteByProfile: { outside: notInWebView },
  deleteNonLinkedFolios: { outside: notInWebView },
  setFolioProfile: { outside: notInWebView },
  unlinkFolio: { outside: notInWebView },
});
