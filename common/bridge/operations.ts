/**
 * The table of all operations: each one once, with the number of arguments that cross to the core
 * and whether it changes the vault's data. The bridge is built from it, the core checks its handlers
 * against it, and the write guard follows it.
 */
import type { Requests } from "./contract";

/** "tells" is a one-way message: no answer, no failure. */
type Kind = "reads" | "changes" | "tells";

export interface Operation<Count extends number = number, Its extends Kind = Kind> {
  readonly kind: Its;
  readonly argumentCount: Count;
  /** The one case of a changing operation that changes nothing, and so also runs read-only. */
  readonly except?: (...args: unknown[]) => boolean;
}

function reads<Count extends number>(argumentCount: Count): Operation<Count, "reads"> {
  return { kind: "reads", argumentCount };
}

function changes<Count extends number>(
  argumentCount: Count,
  except?: Operation["except"],
): Operation<Count, "changes"> {
  return { kind: "changes", argumentCount, except };
}

function tells<Count extends number>(argumentCount: Count): Operation<Count, "tells"> {
  return { kind: "tells", argumentCount };
}

/** One line for each operation of the contract, no more and no fewer, or this doesn't compile. */
type TableOf<Group> = {
  readonly [Name in keyof Group]: Group[Name] extends (...args: infer Args) => unknown
    ? Operation<Required<Args>["length"] & number>
    : TableOf<Group[Name]>;
};

const policies = {
  listPolicies: reads(0),
  getPolicy: reads(1),
  createPolicy: changes(2),
  updatePolicy: changes(3),
  deletePolicy: changes(1),
};

const deposits = {
  listDeposits: reads(0),
  getDeposit: reads(1),
  createDeposit: changes(2),
  updateDeposit: changes(3),
  deleteDeposit: changes(1),
};

const assets = {
  listAssets: reads(0),
  getAsset: reads(1),
  createAsset: changes(2),
  updateAsset: changes(3),
  deleteAsset: changes(1),
};

const retirementAccounts = {
  listAccounts: reads(0),
  getAccountsSummary: reads(0),
  getAccount: reads(1),
  createOrUpdateAccount: changes(3),
  deleteAccount: changes(1),
};

const summary = { getAccountsSummary: reads(0) };

export const OPERATIONS = {
  mutualFunds: {
    getAccountsSummary: reads(0),
    getPortfolioSummary: reads(1),
    getDetailedView: reads(1),
    getFolioTransactionsSummary: reads(1),
    getRealizedPAndL: reads(1),
    getRecentTransactions: reads(1),
    getInvestmentHistory: reads(1),
    getAnalyticsOverview: reads(1),
    getSchemeHoldings: reads(1),
    getLatestNavDate: reads(0),
    getLatestUpdateTime: reads(0),
    updateAllNavs: changes(0),
    getFolioGroupsForDelete: reads(0),
    deleteFolio: changes(1),
    deleteByProfile: changes(1),
    deleteNonLinkedFolios: changes(0),
    getFoliosForLink: reads(1),
    setFolioProfile: changes(2),
    unlinkFolio: changes(1),
  },
  netWorth: { getSnapshot: reads(1) },
  file: { processStatement: changes(1) },
  document: {
    list: reads(2),
    attachToEntity: changes(3),
    getContent: reads(1),
    remove: changes(3),
    saveToFile: reads(1),
  },
  documentFolder: {
    listFolders: reads(0),
    listRootFiles: reads(0),
    listFolderFiles: reads(1),
    create: changes(1),
    rename: changes(2),
    delete: changes(1),
    addToRoot: changes(1),
    addToFolder: changes(2),
    removeFile: changes(1),
    moveFile: changes(2),
  },
  onboarding: {
    checkStatus: reads(0),
    getStep: reads(0),
    getPath: reads(0),
    setPath: reads(1),
    setupPassword: reads(1),
    emailSignIn: reads(1),
    restoreEmailSignIn: reads(1),
    restoreClearSession: reads(0),
    restoreDiscoverVaults: reads(0),
    restoreUnlock: reads(1),
    abandonNewVaultForRestore: reads(1),
    completeRestore: reads(0),
    markOnboardingComplete: reads(0),
  },
  tours: { isCompleted: reads(1), markCompleted: reads(1) },
  email: { getSupportedProviders: reads(0), getOAuthTimeout: reads(0), cancelOAuthFlow: reads(1) },
  analytics: { track: tells(2) },
  security: {
    verifyPassword: reads(1),
    authenticateWithBiometrics: reads(1),
    isBiometricAvailable: reads(0),
    getBiometricType: reads(0),
    validateRecoveryKeysAndFetchEmail: reads(0),
    verifyEmailOwnership: reads(1),
    acquireSyncLock: reads(0),
    resetPassword: reads(1),
    commitPasswordReset: reads(0),
    retryPasswordResetUpload: reads(0),
    cleanupPasswordResetSession: reads(0),
    logout: reads(1),
    clearRecoverySession: reads(0),
    checkAuth: reads(0),
    updateActivity: reads(0),
    checkTimeout: reads(0),
    getTimeout: reads(0),
    setTimeout: reads(1),
    setWindowTitle: reads(1),
  },
  account: { getProfile: reads(0) },
  appMode: {
    getSnapshot: reads(0),
    ensureReady: reads(1),
    getDevicesStatus: reads(0),
    updatePasswordFromCloud: reads(1),
    applyDownloadedCloudData: reads(0),
  },
  family: {
    listProfiles: reads(0),
    getProfile: reads(1),
    getProfileContacts: reads(1),
    getProfileIdentity: reads(1),
    createProfile: changes(1),
    updateProfile: changes(1),
    deleteProfile: changes(1),
    listUnlinkedPans: reads(0),
    listUnlinkedAadhaars: reads(0),
    listUnlinkedDrivingLicenses: reads(0),
    listUnlinkedVoterIds: reads(0),
    listUnlinkedPassports: reads(0),
    addProfilePan: changes(1),
    addProfileAadhaar: changes(1),
    addProfileDrivingLicense: changes(1),
    addProfileVoterId: changes(1),
    addProfilePassport: changes(1),
    removeProfilePan: changes(1),
    removeProfileAadhaar: changes(1),
    removeProfileDrivingLicense: changes(1),
    removeProfileVoterId: changes(1),
    removeProfilePassport: changes(1),
    listEmails: reads(1),
    listPhones: reads(1),
    addProfileEmail: changes(1),
    removeProfileEmail: changes(1),
    addProfilePhone: changes(1),
    removeProfilePhone: changes(1),
  },
  background: {
    getNotifications: reads(0),
    markNotificationRead: reads(1),
    clearNotifications: reads(0),
    openExternal: reads(1),
  },
  // Asking for a statement stores nothing in the vault.
  portal: { open: changes(2, (provider) => provider === "cams") },
  demat: {
    getAccountsSummary: reads(0),
    getDpsForLink: reads(1),
    setDpProfile: changes(2),
    unlinkDp: changes(1),
    getStockPortfolioSummary: reads(1),
    getStockDetailedView: reads(1),
    getStockLatestCloseDate: reads(0),
    getStockLatestSyncTime: reads(0),
    updateEquityPrices: changes(0),
    deleteDpAccount: changes(1),
  },
  epf: { ...retirementAccounts, updatePortalMetadata: changes(3) },
  ppf: retirementAccounts,
  nps: retirementAccounts,
  credentials: {
    getById: reads(1),
    list: reads(0),
    create: changes(1),
    update: changes(2),
    delete: changes(1),
  },
  deposits: {
    savings: {
      listAccounts: reads(0),
      getAccount: reads(1),
      createAccount: changes(2),
      updateAccount: changes(3),
      deleteAccount: changes(1),
    },
    fixedDeposits: deposits,
    recurringDeposits: deposits,
    summary,
  },
  insurance: { life: policies, health: policies, vehicle: policies, summary },
  otherAssets: {
    goldSilver: { assets, summary },
    vehicles: {
      assets: {
        listVehicles: reads(0),
        getVehicle: reads(1),
        createVehicle: changes(2),
        updateVehicle: changes(3),
        deleteVehicle: changes(1),
      },
      summary,
    },
    misc: { assets, summary },
  },
  realEstate: {
    properties: {
      listProperties: reads(0),
      getProperty: reads(1),
      createProperty: changes(2),
      updateProperty: changes(3),
      deleteProperty: changes(1),
    },
    summary,
  },
  liabilities: {
    loans: {
      listLoans: reads(0),
      getLoan: reads(1),
      createLoan: changes(4),
      updateLoan: changes(5),
      deleteLoan: changes(1),
      getAccountsSummary: reads(0),
    },
  },
  notes: {
    getById: reads(1),
    list: reads(0),
    create: changes(1),
    update: changes(2),
    delete: changes(1),
    reorder: changes(1),
    pin: changes(1),
    unpin: changes(1),
  },
  backup: {
    getSyncStatus: reads(0),
    triggerSync: changes(2),
    // Signing in anew is what cures a vault that is read-only because the sign-in has lapsed.
    reconnectEmail: reads(1),
    removeDrive: changes(1),
    addDrive: changes(1),
    getDriveMetadata: reads(1),
    cleanupOrphanedFiles: changes(1),
  },
  update: {
    check: reads(0),
    install: reads(0),
    getStatus: reads(0),
    getPostUpdateInfo: reads(0),
    setBetaChannel: reads(1),
    isBetaEnabled: reads(0),
  },
  app: {
    getVersion: reads(0),
    getDbSchemaVersion: reads(0),
    getVaultLocation: reads(0),
    openVaultFolder: reads(0),
  },
  support: { submitContact: reads(1) },
  window: {
    minimize: reads(0),
    maximize: reads(0),
    close: reads(0),
    isMaximized: reads(0),
    isFullScreen: reads(0),
    toggleFullScreen: reads(0),
  },
  logger: {
    info: tells(Infinity),
    warn: tells(Infinity),
    error: tells(Infinity),
    debug: tells(Infinity),
    audit: { log: tells(Infinity) },
  },
} satisfies TableOf<Requests>;

/** An entry of the table is an operation or a group with more entries. */
export function isOperation(entry: object): entry is Operation {
  return "kind" in entry;
}

/** Calls `visit` with the full name of every operation, such as "deposits.savings.listAccounts". */
export function eachOperation(visit: (name: string, operation: Operation) => void): void {
  const walk = (group: object, path: string) => {
    for (const [name, entry] of Object.entries(group)) {
      if (isOperation(entry)) visit(`${path}${name}`, entry);
      else walk(entry, `${path}${name}.`);
    }
  };
  walk(OPERATIONS, "");
}
