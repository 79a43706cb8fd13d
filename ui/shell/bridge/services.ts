/** The request groups that several screens share, each behind its facade. */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import type { Failure, MessageFailure } from "../../../common/records/results";
import type { EquityPriceUpdateResult } from "../../../common/records/stocks";
import { buildFacade, failure, messageFailure, rethrow } from "./facade";
import { logger } from "./logger";

/**
 * Builds one facade for each request group from a table of substitutes: fails makes the answer
 * after a rejected call, outside is the answer where the group is missing. The groups are looked
 * up while this module loads, so the bridge has to be in place before the first import. An entry
 * without fails passes the error on unlogged, whereas rethrow has it logged first. A facade offers
 * just the operations its table names, so a new one needs an entry here.
 */
const unavailable: Failure = { success: false, error: "Not available outside desktop app." };
const notInWeb: MessageFailure = { success: false, message: "Not available in web mode." };

/**
 * Serves updateEquityPrices both after a failed call and outside the application; only the message
 * differs. The zeros mean that no counts came back.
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
 * resetPassword and commitPasswordReset answer with the whole wrapper, but
 * retryPasswordResetUpload with the inner object alone, so its entry takes noReset.passwordReset.
 */
const noReset = { passwordReset: { success: false, message: "Not available in web" } };

/** Sign-in, session and password reset. Each screen deals with failures in its own way. */
export const securityService = buildFacade(
  "SecurityService",
  (api) => api.security && securityOperations(api.security),
  {
    verifyPassword: { outside: false },
    authenticateWithBiometrics: { outside: { success: false, error: "Not available in web" } },
    isBiometricAvailable: { outside: false },
    getBiometricType: { outside: null },
    validateRecoveryKeysAndFetchEmail: { outside: { canReset: false } },
    verifyEmailOwnership: {
      outside: {
        verified: false,
        errorCode: "UNAVAILABLE",
        message: "Not available in web environment",
      },
    },
    acquireSyncLock: { outside: { ready: false, reason: "failed" } },
    resetPassword: { outside: noReset },
    commitPasswordReset: { outside: noReset },
    retryPasswordResetUpload: { outside: noReset.passwordReset },
    cleanupPasswordResetSession: { outside: { success: false, error: "Not available in web" } },
    logout: { outside: false },
    clearRecoverySession: { outside: false },
    checkAuth: { outside: false },
    updateActivity: { outside: false },
    checkTimeout: { outside: false },
    getTimeout: { outside: 600 },
    setTimeout: { outside: false },
  },
);

/**
 * Runs while the module loads, and only if the group exists. setWindowTitle is left out of the
 * result, so the facade neither offers it nor needs a substitute for it.
 */
function securityOperations({ setWindowTitle: _, ...group }: BridgeApi["security"]) {
  // The spread has to come first, or the group's own methods would replace the two defined below.
  return {
    ...group,
    // If the request is rejected, the second line is not written and the error goes on to the
    // caller, since the table gives this operation no fails.
    async getBiometricType() {
      logger.debug("🔒 SecurityService: Requesting biometric type from backend...");
      const type = await group.getBiometricType();
      logger.debug("🔒 SecurityService: Received biometric type:", type);
      return type;
    },
    // An id such as "abc" is sent as { cancellationId: "abc" }. A missing or empty one leads to a
    // call with no argument at all, not to an object with an undefined field.
    verifyEmailOwnership: (cancellationId?: string) =>
      cancellationId
        ? group.verifyEmailOwnership({ cancellationId })
        : group.verifyEmailOwnership(),
  };
}

/** How far the first run has come; its steps call the rest of the group themselves. */
export const onboardingService = buildFacade(
  "OnboardingService",
  (api): Pick<BridgeApi["onboarding"], FirstRunState> | undefined => api.onboarding,
  {
    checkStatus: { outside: false },
    getStep: { outside: "password" },
    getPath: { outside: null },
    setPath: { outside: { success: false, error: "" } },
    setupPassword: { outside: false },
  },
);
/**
 * Narrows the type only; the object behind it is still the whole group. A name added here needs a
 * substitute in the table above, or that no longer type-checks.
 */
type FirstRunState = "checkStatus" | "getStep" | "getPath" | "setPath" | "setupPassword";

/**
 * getAccountsSummary throws after a failure, while the other operations turn it into an answer
 * with success false. Outside the application the reads give empty results that count as success,
 * and the changes are refused.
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
    // Adds an empty list to the usual failure, so that data is an array in this answer as well as
    // in the one outside.
    fails: (error) => ({
      ...messageFailure("Failed to load detailed view.")(error),
      data: [],
    }),
    outside: { success: true, data: [] },
  },
  getStockLatestCloseDate: {
    // success tells the two null dates apart: false after a failed call, true where there is no
    // application to ask.
    fails: () => ({ success: false, date: null }),
    outside: { success: true, date: null },
  },
  getStockLatestSyncTime: {
    fails: () => ({ success: false, date: null }),
    outside: { success: true, date: null },
  },
  updateEquityPrices: {
    // The error goes to the log alone. The caller gets this fixed text, where messageFailure would
    // prefer the error's own message.
    fails: () => noPrices("Prices could not be updated. Please try again."),
    outside: noPrices(notInWeb.message),
  },
  deleteDpAccount: { fails: messageFailure("Failed to delete DP account."), outside: notInWeb },
});

/**
 * Failed reads are thrown, so that a list that couldn't be loaded never passes for an empty one.
 * Failed changes come back as answers with success false.
 */
export const credentialService = buildFacade("CredentialService", (api) => api.credentials, {
  getById: { fails: rethrow, outside: undefined },
  list: { fails: rethrow, outside: [] },
  create: { fails: failure("Failed to create credential"), outside: unavailable },
  update: { fails: failure("Failed to update credential"), outside: unavailable },
  delete: { fails: failure("Failed to delete credential"), outside: unavailable },
});

/**
 * listAccounts gives a bare array with no room for a failure, so it throws and callers have to
 * catch. A failed summary turns into an empty array instead, which only the log distinguishes from
 * having no accounts.
 */
export const epfService = buildFacade("EpfService", (api) => api.epf, {
  listAccounts: { fails: rethrow, outside: [] },
  getAccountsSummary: { fails: () => [], outside: [] },
  getAccount: { fails: rethrow, outside: null },
  createOrUpdateAccount: { fails: failure("Failed to save EPF account."), outside: unavailable },
  updatePortalMetadata: { fails: failure("Failed to update EPF account."), outside: unavailable },
  deleteAccount: { fails: failure("Failed to delete EPF account."), outside: unavailable },
});

/**
 * These answers carry a success flag, so a failed list is returned, not thrown as in epfService.
 * Outside the application the list is an empty success, but getAccount fails, as there is no
 * account to give.
 */
export const ppfService = buildFacade("PpfService", (api) => api.ppf, {
  listAccounts: {
    fails: failure("Unable to load PPF accounts."),
    outside: { success: true, accounts: [] },
  },
  getAccountsSummary: { fails: () => [], outside: [] },
  getAccount: { fails: failure("Unable to load PPF account."), outside: unavailable },
  createOrUpdateAccount: { fails: failure("Failed to save PPF account."), outside: unavailable },
  deleteAccount: { fails: failure("Failed to delete PPF account."), outside: unavailable },
});

/**
 * Answers in the same shapes as ppfService, including the summary that becomes empty after a
 * failure.
 */
export const npsService = buildFacade("NpsService", (api) => api.nps, {
  listAccounts: {
    fails: failure("Unable to load NPS accounts."),
    outside: { success: true, accounts: [] },
  },
  getAccountsSummary: { fails: () => [], outside: [] },
  getAccount: { fails: failure("Unable to load NPS account."), outside: unavailable },
  createOrUpdateAccount: { fails: failure("Failed to save NPS account."), outside: unavailable },
  deleteAccount: { fails: failure("Failed to delete NPS account."), outside: unavailable },
});

/**
 * Either a missing bridge or missing deposits leads to the outside answers. Here even the list is
 * then a failure, where ppfService would give an empty success.
 */
export const savingsAccountService = buildFacade(
  "SavingsAccountService",
  (api) => api.deposits?.savings,
  {
    listAccounts: { fails: failure("Failed to load bank accounts."), outside: unavailable },
    getAccount: { fails: failure("Failed to load bank account."), outside: unavailable },
    createAccount: { fails: failure("Failed to create bank account."), outside: unavailable },
    updateAccount: { fails: failure("Failed to update bank account."), outside: unavailable },
    deleteAccount: { fails: failure("Failed to delete bank account."), outside: unavailable },
  },
);

/**
 * Give kind in the singular and in lower case, because the plural is made by adding an s: "fixed
 * deposit" yields "Failed to load fixed deposits." for the list and "Failed to create fixed
 * deposit." for a new one.
 */
const depositSubstitutes = (kind: string) => ({
  listDeposits: { fails: failure(`Failed to load ${kind}s.`), outside: unavailable },
  getDeposit: { fails: failure(`Failed to load ${kind}.`), outside: unavailable },
  createDeposit: { fails: failure(`Failed to create ${kind}.`), outside: unavailable },
  updateDeposit: { fails: failure(`Failed to update ${kind}.`), outside: unavailable },
  deleteDeposit: { fails: failure(`Failed to delete ${kind}.`), outside: unavailable },
});

export const fixedDepositService = buildFacade(
  "FixedDepositService",
  (api) => api.deposits?.fixedDeposits,
  depositSubstitutes("fixed deposit"),
);

export const recurringDepositService = buildFacade(
  "RecurringDepositService",
  (api) => api.deposits?.recurringDeposits,
  depositSubstitutes("recurring deposit"),
);

/**
 * A failed call and a missing group give the same empty array, so callers need no error handling
 * but can't tell either from a household without deposits.
 */
export const depositsSummaryService = buildFacade(
  "DepositsSummaryService",
  (api) => api.deposits?.summary,
  { getAccountsSummary: { fails: () => [], outside: [] } },
);

/**
 * The first argument only begins the log lines, so they say DocumentsApiService and not the name
 * of the export. The table uses the names that folderOperations gives: renameFolder here calls the
 * group's rename.
 */
export const documentsService = buildFacade(
  "DocumentsApiService",
  (api) => api.documentFolder && folderOperations(api.documentFolder),
  {
    listFolders: { fails: failure("Unable to load folders."), outside: unavailable },
    listRootFiles: { fails: failure("Unable to load documents."), outside: unavailable },
    listFolderFiles: { fails: failure("Unable to load documents."), outside: unavailable },
    createFolder: { fails: failure("Unable to create folder."), outside: unavailable },
    renameFolder: { fails: failure("Unable to rename folder."), outside: unavailable },
    deleteFolder: { fails: failure("Unable to delete folder."), outside: unavailable },
    addToRoot: { fails: failure("Unable to add document."), outside: unavailable },
    addToFolder: { fails: failure("Unable to add document."), outside: unavailable },
    removeFile: { fails: failure("Unable to remove document."), outside: unavailable },
    moveFile: { fails: failure("Unable to move document."), outside: unavailable },
  },
);

/** The group's names alone don't say that they are about folders. */
function folderOperations(group: BridgeApi["documentFolder"]) {
  // Takes the three operations out before the rest is copied. Spreading the whole group would keep
  // the short names beside the new ones, and the table would then need substitutes for both.
  const { create: createFolder, rename: renameFolder, delete: deleteFolder, ...others } = group;
  return { ...others, createFolder, renameFolder, deleteFolder };
}
