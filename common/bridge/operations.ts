/**
 * The table of all operations: each one once, with the number of arguments that cross to the core
 * and whether it changes the vault's data. The bridge is built from it, the core checks its handlers
 * against it, and the write guard follows it.
 */
import type { Requests } from "./contract";

export interface Operation<Count extends number = number, Kind extends string = string> {
  readonly kind: Kind;
  readonly argumentCount: Count;
}

/** Runs in read-only mode as well. */
const reads = <Count extends number>(argumentCount: Count): Operation<Count, "reads"> => ({
  kind: "reads",
  argumentCount,
});

/** Changes the vault, so the core refuses it in read-only mode. */
const changes = <Count extends number>(argumentCount: Count): Operation<Count, "changes"> => ({
  kind: "changes",
  argumentCount,
});

/** One line for each operation of the contract, no more and no fewer, or this doesn't compile. */
type TableOf<Group> = {
  readonly [Name in keyof Group]: Group[Name] extends (...args: infer Args) => unknown
    ? Operation<Required<Args>["length"] & number>
    : TableOf<Group[Name]>;
};

export const OPERATIONS = {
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
  email: { getSupportedProviders: reads(0), getOAuthTimeout: reads(0), cancelOAuthFlow: reads(1) },
  account: { getProfile: reads(0) },
  appMode: {
    getSnapshot: reads(0),
    ensureReady: reads(1),
    getDevicesStatus: reads(0),
    updatePasswordFromCloud: reads(1),
    applyDownloadedCloudData: reads(0),
  },
  background: {
    getNotifications: reads(0),
    markNotificationRead: reads(1),
    clearNotifications: reads(0),
    openExternal: reads(1),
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
  app: {
    getVersion: reads(0),
    getDbSchemaVersion: reads(0),
    getVaultLocation: reads(0),
    openVaultFolder: reads(0),
  },
  window: {
    minimize: reads(0),
    maximize: reads(0),
    close: reads(0),
    isMaximized: reads(0),
    isFullScreen: reads(0),
    toggleFullScreen: reads(0),
  },
} as const satisfies TableOf<Requests>;

/** Calls `visit` with the full name of every operation, such as "deposits.savings.listAccounts". */
export function eachOperation(visit: (name: string, operation: Operation) => void): void {
  const walk = (group: object, path: string) => {
    for (const [name, entry] of Object.entries(group)) {
      if ("kind" in entry) visit(`${path}${name}`, entry as Operation);
      else walk(entry, `${path}${name}.`);
    }
  };
  walk(OPERATIONS, "");
}
