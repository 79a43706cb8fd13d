/**
 * The table of all operations: each one once, with the number of arguments that cross to the core
 * and whether a read-only vault refuses it. The bridge is built from it, the core checks its handlers
 * against it, and the write guard follows it.
 */
import type { Requests } from "./contract";

/**
 * "changes" is refused while the vault is read-only, and the others never. "always" finds the vault closed
 * as soon as a sign-out has begun; "session" goes on to its end, as it signs somebody in or out itself or
 * writes what mustn't get lost by it. "tells" is a one-way message: no answer, no failure.
 */
type Kind = "always" | "changes" | "session" | "tells";

/**
 * The type parameters keep the exact count and kind of an entry in `typeof OPERATIONS`. Their
 * defaults make a plain `Operation` fit any entry, which `isOperation` and `eachOperation` need.
 */
export interface Operation<Count extends number = number, Its extends Kind = Kind> {
  /**
   * Chosen by hand: `TableOf` accepts any `Kind`, so the compiler doesn't notice a changing
   * operation that is entered as "always".
   */
  readonly kind: Its;
  /**
   * Optional arguments count too. The logger's entries have `Infinity`, whose type is plain
   * `number`, as is the length of a rest parameter.
   */
  readonly argumentCount: Count;
  /** The one case of a changing operation that changes nothing, and so also runs read-only. */
  readonly except?: (...args: unknown[]) => boolean;
}

/**
 * `Count` is inferred as a literal, so `always(1)` is an `Operation<1, "always">`. The same object
 * written out inside `policies` would widen to `string` and `number` and no longer fit `TableOf`.
 */
function always<Count extends number>(argumentCount: Count): Operation<Count, "always"> {
  return { kind: "always", argumentCount };
}

/**
 * `except` takes the arguments of the call. For `portal.open` it is true when the first is "cams",
 * so that request runs read-only as well, while any other provider is refused.
 */
function changes<Count extends number>(
  argumentCount: Count,
  except?: Operation["except"],
): Operation<Count, "changes"> {
  // Without an exception the key `except` is still there, with the value undefined, so test its
  // value and not its presence.
  return { kind: "changes", argumentCount, except };
}

/**
 * Needs no `except`, since read-only refuses none of this kind: `backup.reconnectEmail` has to run
 * in just that state.
 */
function session<Count extends number>(argumentCount: Count): Operation<Count, "session"> {
  return { kind: "session", argumentCount };
}

function tells<Count extends number>(argumentCount: Count): Operation<Count, "tells"> {
  return { kind: "tells", argumentCount };
}

/** One line for each operation of the contract, no more and no fewer, or this doesn't compile. */
type TableOf<Group> = {
  /**
   * A function of the contract becomes an operation, anything else a group to descend into.
   * `Required` matters for optional arguments: the length of `[a, b?]` is 1 | 2, which would let
   * either number through, while with both required it is exactly 2.
   */
  readonly [Name in keyof Group]: Group[Name] extends (...args: infer Args) => unknown
    ? Operation<Required<Args>["length"] & number>
    : TableOf<Group[Name]>;
};

/**
 * One object serves life, health and vehicle insurance, so a change here reaches all three.
 * `eachOperation` visits each entry once per place, as `insurance.life.listPolicies` and so on,
 * with the same `Operation` object; only the full name tells them apart.
 */
const policies = {
  listPolicies: always(0),
  getPolicy: always(1),
  createPolicy: changes(2),
  updatePolicy: changes(3),
  deletePolicy: changes(1),
};

/**
 * Shared by fixed and recurring deposits; savings have their own entries in the table, named after
 * accounts.
 */
const deposits = {
  listDeposits: always(0),
  getDeposit: always(1),
  createDeposit: changes(2),
  updateDeposit: changes(3),
  deleteDeposit: changes(1),
};

/**
 * Shared by `goldSilver` and `misc`; `vehicles` spells out its own names with the same counts and
 * kinds.
 */
const assets = {
  listAssets: always(0),
  getAsset: always(1),
  createAsset: changes(2),
  updateAsset: changes(3),
  deleteAsset: changes(1),
};

/**
 * `ppf` and `nps` use this object itself, `epf` a spread copy with `updatePortalMetadata` added.
 * Creating and updating are one operation here, with 3 arguments.
 */
const retirementAccounts = {
  listAccounts: always(0),
  getAccountsSummary: always(0),
  getAccount: always(1),
  createOrUpdateAccount: changes(3),
  deleteAccount: changes(1),
};

/**
 * Placed in six groups, so its full name is `insurance.summary.getAccountsSummary` in one and
 * `otherAssets.misc.summary.getAccountsSummary` in another.
 */
const summary = { getAccountsSummary: always(0) };

/**
 * `satisfies` checks the table against the contract but keeps its own narrower type; an annotation
 * would lose the kind of each entry. The nesting matters: keys joined by dots give the full names,
 * so moving an entry renames it. A kind can't be told from a name: `onboarding.setPath` is never
 * refused, `mutualFunds.updateAllNavs` is.
 */
export const OPERATIONS = {
  mutualFunds: {
    getAccountsSummary: always(0),
    getPortfolioSummary: always(1),
    getDetailedView: always(1),
    getFolioTransactionsSummary: always(1),
    getRealizedPAndL: always(1),
    getRecentTransactions: always(1),
    getInvestmentHistory: always(1),
    getAnalyticsOverview: always(1),
    getSchemeHoldings: always(1),
    getLatestNavDate: always(0),
    getLatestUpdateTime: always(0),
    updateAllNavs: changes(0),
    getFolioGroupsForDelete: always(0),
    deleteFolio: changes(1),
    deleteByProfile: changes(1),
    deleteNonLinkedFolios: changes(0),
    getFoliosForLink: always(1),
    setFolioProfile: changes(2),
    unlinkFolio: changes(1),
  },
  netWorth: { getSnapshot: always(1) },
  file: { processStatement: changes(1) },
  document: {
    list: always(2),
    attachToEntity: changes(3),
    getContent: always(1),
    remove: changes(3),
    saveToFile: always(1),
  },
  documentFolder: {
    listFolders: always(0),
    listRootFiles: always(0),
    listFolderFiles: always(1),
    create: changes(1),
    rename: changes(2),
    delete: changes(1),
    addToRoot: changes(1),
    addToFolder: changes(2),
    removeFile: changes(1),
    moveFile: changes(2),
  },
  onboarding: {
    checkStatus: always(0),
    getStep: always(0),
    getPath: always(0),
    setPath: always(1),
    setupPassword: session(1),
    emailSignIn: session(1),
    restoreEmailSignIn: session(1),
    restoreClearSession: session(0),
    restoreDiscoverVaults: session(0),
    restoreUnlock: session(1),
    abandonNewVaultForRestore: session(1),
    completeRestore: session(0),
    markOnboardingComplete: session(0),
  },
  tours: { isCompleted: always(1), markCompleted: always(1) },
  email: {
    getSupportedProviders: always(0),
    getOAuthTimeout: always(0),
    cancelOAuthFlow: always(1),
  },
  analytics: { track: tells(2) },
  security: {
    verifyPassword: session(1),
    authenticateWithBiometrics: session(1),
    isBiometricAvailable: always(0),
    getBiometricType: always(0),
    validateRecoveryKeysAndFetchEmail: session(0),
    verifyEmailOwnership: session(1),
    acquireSyncLock: session(0),
    resetPassword: session(1),
    commitPasswordReset: session(0),
    retryPasswordResetUpload: session(0),
    cleanupPasswordResetSession: session(0),
    logout: session(1),
    clearRecoverySession: session(0),
    checkAuth: always(0),
    updateActivity: always(0),
    checkTimeout: always(0),
    getTimeout: always(0),
    setTimeout: always(1),
    setWindowTitle: always(1),
  },
  account: { getProfile: always(0) },
  appMode: {
    getSnapshot: always(0),
    ensureReady: session(1),
    getDevicesStatus: always(0),
    updatePasswordFromCloud: session(1),
    applyDownloadedCloudData: session(0),
  },
  family: {
    listProfiles: always(0),
    getProfile: always(1),
    getProfileContacts: always(1),
    getProfileIdentity: always(1),
    createProfile: changes(1),
    updateProfile: changes(1),
    deleteProfile: changes(1),
    listUnlinkedPans: always(0),
    listUnlinkedAadhaars: always(0),
    listUnlinkedDrivingLicenses: always(0),
    listUnlinkedVoterIds: always(0),
    listUnlinkedPassports: always(0),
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
    listEmails: always(1),
    listPhones: always(1),
    addProfileEmail: changes(1),
    removeProfileEmail: changes(1),
    addProfilePhone: changes(1),
    removeProfilePhone: changes(1),
  },
  background: {
    getNotifications: always(0),
    markNotificationRead: always(1),
    clearNotifications: always(0),
    openExternal: always(1),
  },
  // Asking for a statement stores nothing in the vault.
  portal: { open: changes(2, (provider) => provider === "cams") },
  demat: {
    getAccountsSummary: always(0),
    getDpsForLink: always(1),
    setDpProfile: changes(2),
    unlinkDp: changes(1),
    getStockPortfolioSummary: always(1),
    getStockDetailedView: always(1),
    getStockLatestCloseDate: always(0),
    getStockLatestSyncTime: always(0),
    updateEquityPrices: changes(0),
    deleteDpAccount: changes(1),
  },
  epf: { ...retirementAccounts, updatePortalMetadata: changes(3) },
  ppf: retirementAccounts,
  nps: retirementAccounts,
  credentials: {
    getById: always(1),
    list: always(0),
    create: changes(1),
    update: changes(2),
    delete: changes(1),
  },
  deposits: {
    savings: {
      listAccounts: always(0),
      getAccount: always(1),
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
        listVehicles: always(0),
        getVehicle: always(1),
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
      listProperties: always(0),
      getProperty: always(1),
      createProperty: changes(2),
      updateProperty: changes(3),
      deleteProperty: changes(1),
    },
    summary,
  },
  liabilities: {
    loans: {
      listLoans: always(0),
      getLoan: always(1),
      createLoan: changes(4),
      updateLoan: changes(5),
      deleteLoan: changes(1),
      getAccountsSummary: always(0),
    },
  },
  notes: {
    getById: always(1),
    list: always(0),
    create: changes(1),
    update: changes(2),
    delete: changes(1),
    reorder: changes(1),
    pin: changes(1),
    unpin: changes(1),
  },
  backup: {
    getSyncStatus: always(0),
    triggerSync: changes(2),
    // Signing in anew is what cures a vault that is read-only because the sign-in has lapsed.
    reconnectEmail: session(1),
    removeDrive: changes(1),
    addDrive: changes(1),
    getDriveMetadata: always(1),
    cleanupOrphanedFiles: changes(1),
  },
  update: {
    check: always(0),
    install: session(0),
    getStatus: always(0),
    getPostUpdateInfo: always(0),
    setBetaChannel: always(1),
    isBetaEnabled: always(0),
  },
  app: {
    getVersion: always(0),
    getDbSchemaVersion: always(0),
    getVaultLocation: always(0),
    openVaultFolder: always(0),
  },
  support: { submitContact: always(1) },
  window: {
    minimize: always(0),
    maximize: always(0),
    close: always(0),
    isMaximized: always(0),
    isFullScreen: always(0),
    toggleFullScreen: always(0),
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
  // This reserves the name `kind`: a group with an operation called so would itself pass as an
  // operation, and `eachOperation` would visit the group and never reach its entries.
  return "kind" in entry;
}

/** Calls `visit` with the full name of every operation, such as "deposits.savings.listAccounts". */
export function eachOperation(visit: (name: string, operation: Operation) => void): void {
  // `path` holds the groups passed so far, each followed by a dot: "deposits.", one level down
  // "deposits.savings.", and there `listAccounts` completes the name.
  const walk = (group: object, path: string) => {
    // Entries come in the order of the table, and an error thrown by `visit` ends the whole walk.
    for (const [name, entry] of Object.entries(group)) {
      if (isOperation(entry)) visit(`${path}${name}`, entry);
      else walk(entry, `${path}${name}.`);
    }
  };
  walk(OPERATIONS, "");
}
