/**
 * Everything the window can ask the core for: each group of operations with their arguments and
 * answers, as the core serves them. Both sides are typed from here. An operation added here needs
 * its line in the table of `operations.ts`.
 */
import type { AccountProfile } from "../records/account";
import type { AppModeSnapshot } from "../records/app-mode";
import type {
  AssetBucket,
  AssetEntry,
  GoldSilverAsset,
  MiscAsset,
  PropertyBucket,
  PropertyEntry,
  RealEstateProperty,
  VehicleAsset,
  VehicleBucket,
  VehicleEntry,
} from "../records/assets";
import type {
  AddDriveResult,
  BackupSyncResult,
  DriveMetadata,
  OrphanCleanupResult,
  ReconnectResult,
  SyncStatus,
} from "../records/backup";
import type { Credential, CredentialFields } from "../records/credentials";
import type {
  DepositsBucket,
  FixedDeposit,
  FixedDepositEntry,
  RecurringDeposit,
  RecurringDepositEntry,
  SavingsAccount,
  SavingsAccountEntry,
} from "../records/deposits";
import type { DevicesStatus } from "../records/devices";
import type {
  DocumentAddResult,
  DocumentContentResult,
  DocumentListResult,
  DocumentRemoveResult,
  DocumentSaveResult,
  EntityTableName,
  VaultDocument,
  VaultFolder,
} from "../records/documents";
import type {
  ContactsChanged,
  EmailRecord,
  FamilyProfile,
  FamilyResult,
  IdentityAdded,
  IdentityRecord,
  IdentityRemoved,
  NewProfile,
  PanRecord,
  PhoneRecord,
  ProfileChanges,
  ProfileContacts,
  ProfileIdentity,
} from "../records/family";
import type {
  AnalyticsOverview,
  DetailedViewGroup,
  FolioDeleteGroup,
  FolioTransactionsSummary,
  FundBucket,
  FundViewType,
  InvestmentHistory,
  LinkableFolio,
  MutualFundPortfolioSummary,
  RealizedPAndLResult,
  RecentTransactionsResult,
  SchemeHoldings,
  TransactionQuery,
} from "../records/funds";
import type { EntityLink, PropertyLink, RecordFields, VehicleLink } from "../records/household";
import type {
  InsuranceBucket,
  InsurancePolicy,
  PolicyEntry,
  VehiclePolicy,
  VehiclePolicyEntry,
} from "../records/insurance";
import type { Loan, LoanBucket, LoanEntry } from "../records/loans";
import type { NetWorthBucket, NetWorthSnapshot } from "../records/net-worth";
import type { Note } from "../records/notes";
import type { NotificationRecord } from "../records/notifications";
import type {
  DiscoverVaultsResult,
  EmailSignInRequest,
  EmailSignInResult,
  OnboardingPath,
  OnboardingStep,
  RestoreSignInResult,
  RestoreUnlockResult,
} from "../records/onboarding";
import type { PortalOptions, PortalProvider } from "../records/portals";
import type {
  CommandResult,
  Failure,
  MessageFailure,
  MessageResult,
  RecordResult,
  Success,
} from "../records/results";
import type {
  EpfAccount,
  EpfAccountFields,
  NpsAccount,
  NpsAccountFields,
  PpfAccount,
  PpfAccountFields,
  RetirementBucket,
  RetirementEntry,
} from "../records/retirement";
import type {
  BiometricAuthResult,
  BiometricType,
  EmailOwnershipResult,
  LogoutReason,
  PasswordResetAnswer,
  RecoveryCheckResult,
  ResetStepResult,
  SyncLockAttempt,
} from "../records/security";
import type { StatementImportAnswer } from "../records/statements";
import type {
  DematAccountView,
  DematBucket,
  DpLinkDetail,
  EquityPriceUpdateResult,
  StockHoldingView,
  StockPortfolioSummary,
  StockViews,
} from "../records/stocks";
import type { ContactSupportRequest, ContactSupportResult } from "../records/support";
import type { PostUpdateInfo, UpdateStatus } from "../records/updates";
import type { SignInProviderInfo } from "../sign-in";

/** A read of one moment, null when there is nothing to date. */
type DateAnswer = MessageResult<{ date: string | null }>;
type StockDateAnswer = { success: boolean; date: string | null };

/** Without an error text there was nothing to delete. */
type DeleteResult = Success | { success: false; error?: string };

/** The five operations that every kind of policy has. */
interface Policies<Policy extends InsurancePolicy, Entry extends object, Link> {
  listPolicies(): RecordResult<{ policies: Entry[] }>;
  getPolicy(id: number): RecordResult<Entry>;
  createPolicy(policy: RecordFields<Policy>, links: Link[]): RecordResult<Entry>;
  updatePolicy(id: number, policy: RecordFields<Policy>, links: Link[]): RecordResult<Entry>;
  deletePolicy(id: number): CommandResult;
}

/** The same for both kinds of deposits. */
interface Deposits<Deposit extends FixedDeposit | RecurringDeposit, Entry extends object> {
  listDeposits(): RecordResult<{ deposits: Entry[] }>;
  getDeposit(id: number): RecordResult<Entry>;
  createDeposit(deposit: RecordFields<Deposit>, links: EntityLink[]): RecordResult<Entry>;
  updateDeposit(
    id: number,
    deposit: RecordFields<Deposit>,
    links: EntityLink[],
  ): RecordResult<Entry>;
  deleteDeposit(id: number): CommandResult;
}

/** And for gold and silver as for other assets. */
interface Assets<Asset extends GoldSilverAsset | MiscAsset> {
  listAssets(): RecordResult<{ assets: AssetEntry<Asset>[] }>;
  getAsset(id: number): RecordResult<AssetEntry<Asset>>;
  createAsset(asset: RecordFields<Asset>, owners: EntityLink[]): RecordResult<AssetEntry<Asset>>;
  updateAsset(
    id: number,
    asset: RecordFields<Asset>,
    owners: EntityLink[],
  ): RecordResult<AssetEntry<Asset>>;
  deleteAsset(id: number): CommandResult;
}

interface Summary<Bucket> {
  getAccountsSummary(): Bucket[];
}

/** Every operation that an account of PPF and NPS has. */
interface RetirementAccounts<Account, Fields> extends Summary<RetirementBucket> {
  listAccounts(): RecordResult<{ accounts: RetirementEntry<Account>[] }>;
  getAccount(id: number): RecordResult<RetirementEntry<Account>>;
  /** A new account without an id. */
  createOrUpdateAccount(
    account: Fields,
    profileId: number | null,
    accountId?: number | null,
  ): RecordResult<RetirementEntry<Account>>;
  deleteAccount(id: number): CommandResult;
}

/** An identity document is added by its id when it is known already, else by its value. */
interface AddPan {
  profileId: number;
  panId?: number;
  panValue?: string;
}
interface AddAadhaar {
  profileId: number;
  aadhaarId?: number;
  aadhaarValue?: string;
}
interface AddDrivingLicense {
  profileId: number;
  drivingLicenseId?: number;
  drivingLicenseValue?: string;
}
interface AddVoterId {
  profileId: number;
  voterIdId?: number;
  voterIdValue?: string;
}
interface AddPassport {
  profileId: number;
  passportId?: number;
  passportValue?: string;
}

export interface Requests {
  mutualFunds: {
    getAccountsSummary(): FundBucket[];
    getPortfolioSummary(accounts: string[]): MessageResult<{ data: MutualFundPortfolioSummary }>;
    getDetailedView(query: {
      selectedAccounts: string[];
      viewType: FundViewType;
    }): MessageResult<{ data: DetailedViewGroup[] }>;
    getFolioTransactionsSummary(folioId: number): FolioTransactionsSummary | null;
    getRealizedPAndL(folioIds: number[]): RealizedPAndLResult;
    getRecentTransactions(query: TransactionQuery): RecentTransactionsResult;
    getInvestmentHistory(query: { folioIds?: number[] }): InvestmentHistory;
    getAnalyticsOverview(query: { folioIds?: number[] }): AnalyticsOverview;
    getSchemeHoldings(query: { isin: string; folioIds: number[] }): SchemeHoldings | null;
    getLatestNavDate(): DateAnswer;
    getLatestUpdateTime(): DateAnswer;
    updateAllNavs(): { success: boolean; message: string };
    getFolioGroupsForDelete(): MessageResult<{ data: FolioDeleteGroup[] }>;
    deleteFolio(folioId: number): MessageResult;
    deleteByProfile(profileId: number): MessageResult<{ deletedFolioCount: number }>;
    deleteNonLinkedFolios(): MessageResult<{ deletedFolioCount: number }>;
    getFoliosForLink(accounts: string[]): MessageResult<{ data: LinkableFolio[] }>;
    setFolioProfile(folioId: number, profileId: number): MessageResult;
    unlinkFolio(folioId: number): MessageResult;
  };

  netWorth: {
    /** Without a selection all accounts count, with an empty one none. */
    getSnapshot(
      accounts?: string[],
    ): MessageResult<{ data: { buckets: NetWorthBucket[]; snapshot: NetWorthSnapshot } }>;
  };

  file: {
    processStatement(request: { filePath: string; password: string }): StatementImportAnswer;
  };

  document: {
    list(table: EntityTableName, entityId: number): DocumentListResult;
    attachToEntity(
      documentIds: string[],
      table: EntityTableName,
      entityId: number,
    ): RecordResult<{ documentIds: string[]; attachedCount: number }>;
    getContent(documentId: string): DocumentContentResult;
    /** Ends the attachment; the document stays in the vault. */
    remove(documentId: string, table: EntityTableName, entityId: number): CommandResult;
    saveToFile(documentId: string): DocumentSaveResult;
  };

  documentFolder: {
    listFolders(): RecordResult<{ folders: VaultFolder[] }>;
    listRootFiles(): RecordResult<{ documents: VaultDocument[] }>;
    listFolderFiles(folderId: number): RecordResult<{ documents: VaultDocument[] }>;
    create(name: string): RecordResult<{ folder: VaultFolder }>;
    rename(folderId: number, name: string): RecordResult<{ folder: VaultFolder }>;
    delete(folderId: number): CommandResult;
    addToRoot(filePath: string): DocumentAddResult;
    addToFolder(filePath: string, folderId: number): DocumentAddResult;
    removeFile(documentId: string): DocumentRemoveResult;
    /** To the vault's root without a folder. */
    moveFile(documentId: string, folderId: number | null): RecordResult<{ unchanged?: true }>;
  };

  onboarding: {
    checkStatus(): boolean;
    getStep(): OnboardingStep;
    getPath(): OnboardingPath;
    setPath(path: OnboardingPath): CommandResult;
    setupPassword(password: string): boolean;
    emailSignIn(request: EmailSignInRequest): EmailSignInResult;
    restoreEmailSignIn(request: EmailSignInRequest | string): RestoreSignInResult;
    restoreClearSession(): CommandResult;
    restoreDiscoverVaults(): DiscoverVaultsResult;
    restoreUnlock(request: { password: string } | string): RestoreUnlockResult;
    abandonNewVaultForRestore(request: { email: string }): CommandResult;
    completeRestore(): CommandResult;
    markOnboardingComplete(): boolean;
  };

  tours: {
    isCompleted(tourId: string): boolean;
    markCompleted(tourId: string): boolean;
  };

  security: {
    verifyPassword(password: string): boolean;
    authenticateWithBiometrics(reason?: string): BiometricAuthResult;
    isBiometricAvailable(): boolean;
    getBiometricType(): BiometricType;
    validateRecoveryKeysAndFetchEmail(): RecoveryCheckResult;
    verifyEmailOwnership(request?: { cancellationId?: string }): EmailOwnershipResult;
    acquireSyncLock(): SyncLockAttempt;
    resetPassword(newPassword: string): PasswordResetAnswer;
    commitPasswordReset(): PasswordResetAnswer;
    retryPasswordResetUpload(): ResetStepResult;
    cleanupPasswordResetSession(): CommandResult;
    logout(reason?: LogoutReason): boolean;
    clearRecoverySession(): boolean;
    checkAuth(): boolean;
    updateActivity(): boolean;
    checkTimeout(): boolean;
    /** Seconds. */
    getTimeout(): number;
    setTimeout(seconds: number): boolean;
    setWindowTitle(title: string): boolean;
  };

  email: {
    getSupportedProviders(): SignInProviderInfo[];
    getOAuthTimeout(): { timeoutSeconds: number };
    cancelOAuthFlow(request: { provider: string; cancellationId: string }): { success: boolean };
  };

  analytics: {
    track(event: string, properties?: Record<string, unknown>): void;
  };

  account: {
    getProfile(): AccountProfile | null;
  };

  appMode: {
    getSnapshot(): AppModeSnapshot;
    ensureReady(options?: { resume?: boolean; forceAcquireLock?: boolean }): { canWrite: boolean };
    getDevicesStatus(): DevicesStatus;
    updatePasswordFromCloud(request: {
      password: string;
    }): { ok: true; canWrite: boolean } | { ok: false; reason: string; message: string };
    applyDownloadedCloudData(): { ok: true } | { ok: false; message: string };
  };

  family: {
    listProfiles(): FamilyProfile[];
    getProfile(profileId: number): FamilyProfile | null;
    getProfileContacts(profileId: number): ProfileContacts;
    getProfileIdentity(profileId: number): ProfileIdentity;
    createProfile(profile: NewProfile): FamilyResult<{ profile: FamilyProfile }>;
    updateProfile(changes: ProfileChanges): FamilyResult<{ data: FamilyProfile }>;
    deleteProfile(profileId: number): FamilyResult;

    /** Identity documents that belong to nobody yet. */
    listUnlinkedPans(): PanRecord[];
    listUnlinkedAadhaars(): IdentityRecord[];
    listUnlinkedDrivingLicenses(): IdentityRecord[];
    listUnlinkedVoterIds(): IdentityRecord[];
    listUnlinkedPassports(): IdentityRecord[];
    addProfilePan(request: AddPan): IdentityAdded;
    addProfileAadhaar(request: AddAadhaar): IdentityAdded;
    addProfileDrivingLicense(request: AddDrivingLicense): IdentityAdded;
    addProfileVoterId(request: AddVoterId): IdentityAdded;
    addProfilePassport(request: AddPassport): IdentityAdded;
    removeProfilePan(profileId: number): IdentityRemoved;
    removeProfileAadhaar(profileId: number): IdentityRemoved;
    removeProfileDrivingLicense(profileId: number): IdentityRemoved;
    removeProfileVoterId(profileId: number): IdentityRemoved;
    removeProfilePassport(profileId: number): IdentityRemoved;

    /** Contacts that this member doesn't have yet. */
    listEmails(profileId: number): EmailRecord[];
    listPhones(profileId: number): PhoneRecord[];
    addProfileEmail(request: {
      profileId: number;
      emailId?: number;
      emailValue?: string;
    }): ContactsChanged;
    removeProfileEmail(request: { profileId: number; emailId: number }): ContactsChanged;
    addProfilePhone(request: {
      profileId: number;
      phoneId?: number;
      phoneValue?: string;
    }): ContactsChanged;
    removeProfilePhone(request: { profileId: number; phoneId: number }): ContactsChanged;
  };

  background: {
    /** Oldest first. */
    getNotifications(): NotificationRecord[];
    markNotificationRead(id: string): CommandResult;
    clearNotifications(): CommandResult;
    /** Opens a web or mail link with the program that the system has for it. */
    openExternal(url: string): CommandResult;
  };

  portal: {
    /** What the portal brings home arrives later, as events. */
    open(provider: PortalProvider, options?: PortalOptions): Success;
  };

  demat: {
    getAccountsSummary(): DematBucket[];
    getDpsForLink(accounts: string[]): MessageResult<{ data: DpLinkDetail[] }>;
    setDpProfile(dpId: number, profileId: number): MessageResult;
    unlinkDp(dpId: number): MessageResult;
    getStockPortfolioSummary(dpIds: number[]): MessageResult<{ data: StockPortfolioSummary }>;
    getStockDetailedView(query: {
      dpIds: number[];
      viewType: keyof StockViews;
    }):
      | Success<{ data: StockHoldingView[] | DematAccountView[] }>
      | (MessageFailure & { data: never[] });
    getStockLatestCloseDate(): StockDateAnswer;
    getStockLatestSyncTime(): StockDateAnswer;
    updateEquityPrices(): EquityPriceUpdateResult;
    deleteDpAccount(dpId: number): MessageResult;
  };

  epf: Summary<RetirementBucket> & {
    listAccounts(): RetirementEntry<EpfAccount>[];
    getAccount(id: number): RetirementEntry<EpfAccount> | null;
    /** A new account without an id. */
    createOrUpdateAccount(
      account: EpfAccountFields,
      profileId: number | null,
      accountId?: number | null,
    ): RecordResult<{ id: number }>;
    deleteAccount(id: number): DeleteResult;
    /** All that the user may change of an account that the portal keeps up to date. */
    updatePortalMetadata(
      accountId: number,
      profileId: number | null,
      notes: string | null,
    ): CommandResult;
  };
  ppf: RetirementAccounts<PpfAccount, PpfAccountFields>;
  nps: RetirementAccounts<NpsAccount, NpsAccountFields>;

  credentials: {
    getById(id: number): Credential | null | undefined;
    list(): Credential[];
    create(credential: CredentialFields): RecordResult<{ credential: Credential }>;
    update(
      id: number,
      changes: Partial<CredentialFields>,
    ): RecordResult<{ credential: Credential }>;
    delete(id: number): DeleteResult;
  };

  deposits: {
    savings: {
      listAccounts(): RecordResult<{ accounts: SavingsAccountEntry[] }>;
      getAccount(id: number): RecordResult<SavingsAccountEntry>;
      createAccount(
        account: RecordFields<SavingsAccount>,
        links: EntityLink[],
      ): RecordResult<SavingsAccountEntry>;
      updateAccount(
        id: number,
        account: RecordFields<SavingsAccount>,
        links: EntityLink[],
      ): RecordResult<SavingsAccountEntry>;
      deleteAccount(id: number): CommandResult;
    };
    fixedDeposits: Deposits<FixedDeposit, FixedDepositEntry>;
    recurringDeposits: Deposits<RecurringDeposit, RecurringDepositEntry>;
    summary: Summary<DepositsBucket>;
  };

  insurance: {
    life: Policies<InsurancePolicy, PolicyEntry, EntityLink>;
    health: Policies<InsurancePolicy, PolicyEntry, EntityLink>;
    vehicle: Policies<VehiclePolicy, VehiclePolicyEntry, VehicleLink>;
    summary: Summary<InsuranceBucket>;
  };

  otherAssets: {
    goldSilver: { assets: Assets<GoldSilverAsset>; summary: Summary<AssetBucket> };
    vehicles: {
      assets: {
        listVehicles(): RecordResult<{ vehicles: VehicleEntry[] }>;
        getVehicle(id: number): RecordResult<VehicleEntry>;
        createVehicle(
          vehicle: RecordFields<VehicleAsset>,
          owners: EntityLink[],
        ): RecordResult<VehicleEntry>;
        updateVehicle(
          id: number,
          vehicle: RecordFields<VehicleAsset>,
          owners: EntityLink[],
        ): RecordResult<VehicleEntry>;
        deleteVehicle(id: number): CommandResult;
      };
      summary: Summary<VehicleBucket>;
    };
    misc: { assets: Assets<MiscAsset>; summary: Summary<AssetBucket> };
  };

  realEstate: {
    properties: {
      listProperties(): RecordResult<{ properties: PropertyEntry[] }>;
      getProperty(id: number): RecordResult<PropertyEntry>;
      createProperty(
        property: RecordFields<RealEstateProperty>,
        owners: EntityLink[],
      ): RecordResult<PropertyEntry>;
      updateProperty(
        id: number,
        property: RecordFields<RealEstateProperty>,
        owners: EntityLink[],
      ): RecordResult<PropertyEntry>;
      deleteProperty(id: number): CommandResult;
    };
    summary: Summary<PropertyBucket>;
  };

  liabilities: {
    loans: Summary<LoanBucket> & {
      listLoans(): RecordResult<{ loans: LoanEntry[] }>;
      getLoan(id: number): RecordResult<LoanEntry>;
      createLoan(
        loan: RecordFields<Loan>,
        borrowers: EntityLink[],
        vehicles: VehicleLink[],
        properties: PropertyLink[],
      ): RecordResult<LoanEntry>;
      updateLoan(
        id: number,
        loan: RecordFields<Loan>,
        borrowers: EntityLink[],
        vehicles: VehicleLink[],
        properties: PropertyLink[],
      ): RecordResult<LoanEntry>;
      deleteLoan(id: number): CommandResult;
    };
  };

  notes: {
    getById(id: number): Note | null | undefined;
    list(): Note[];
    create(note: { title: string; body?: string }): RecordResult<{ note: Note }>;
    update(id: number, changes: { title?: string; body?: string }): RecordResult<{ note: Note }>;
    delete(id: number): DeleteResult;
    /** The ids of all notes that aren't pinned, in their new order. */
    reorder(ids: number[]): CommandResult;
    pin(id: number): RecordResult<{ note: Note }>;
    unpin(id: number): RecordResult<{ note: Note }>;
  };

  backup: {
    getSyncStatus(): SyncStatus;
    /** Every drive when no ids are given. */
    triggerSync(emailIds?: number[], force?: boolean): BackupSyncResult[];
    reconnectEmail(emailId: number): ReconnectResult;
    removeDrive(emailId: number): CommandResult;
    addDrive(request: EmailSignInRequest): AddDriveResult;
    getDriveMetadata(email: string): DriveMetadata;
    cleanupOrphanedFiles(emailId: number): OrphanCleanupResult;
  };

  update: {
    check(): Success<{ skipped?: true; message?: string }> | Failure;
    install(): CommandResult;
    getStatus(): UpdateStatus | null;
    getPostUpdateInfo(): PostUpdateInfo;
    setBetaChannel(enabled: boolean): CommandResult;
    isBetaEnabled(): boolean;
  };

  app: {
    getVersion(): string;
    /** Null while the vault is closed. */
    getDbSchemaVersion(): number | null;
    getVaultLocation(): { vaultPath: string };
    openVaultFolder(): CommandResult;
  };

  support: {
    submitContact(request: ContactSupportRequest): ContactSupportResult;
  };

  /** Acts on the window that asks. */
  window: {
    minimize(): void;
    maximize(): void;
    close(): void;
    isMaximized(): boolean;
    isFullScreen(): boolean;
    toggleFullScreen(): void;
  };

  /** The window's own lines in the core's two logs. */
  logger: {
    info(...values: unknown[]): void;
    warn(...values: unknown[]): void;
    error(...values: unknown[]): void;
    debug(...values: unknown[]): void;
    audit: { log(event: string, ...details: unknown[]): void };
  };
}
