/**
 * Everything the window can ask the core for, as a list of groups. Each group stands beside its record
 * types, with the arguments and answers of its operations as the core serves them; both sides are
 * typed from there. A new operation also needs its line in the table of `operations.ts`.
 */
import type { AccountRequests } from "../records/account";
import type { AppModeRequests } from "../records/app-mode";
import type {
  AnalyticsRequests,
  AppRequests,
  LogRequests,
  TourRequests,
  WindowRequests,
} from "../records/application";
import type { OtherAssetRequests, RealEstateRequests } from "../records/assets";
import type { BackupRequests } from "../records/backup";
import type { CredentialRequests } from "../records/credentials";
import type { DepositRequests } from "../records/deposits";
import type { DocumentRequests, FolderRequests } from "../records/documents";
import type { FamilyRequests } from "../records/family";
import type { FundRequests } from "../records/funds";
import type { InsuranceRequests } from "../records/insurance";
import type { LoanRequests } from "../records/loans";
import type { NetWorthRequests } from "../records/net-worth";
import type { NoteRequests } from "../records/notes";
import type { NotificationRequests } from "../records/notifications";
import type { EmailRequests, OnboardingRequests } from "../records/onboarding";
import type { PortalRequests } from "../records/portals";
import type { EpfRequests, NpsRequests, PpfRequests } from "../records/retirement";
import type { SecurityRequests } from "../records/security";
import type { StatementRequests } from "../records/statements";
import type { DematRequests } from "../records/stocks";
import type { SupportRequests } from "../records/support";
import type { UpdateRequests } from "../records/updates";

export interface Requests {
  mutualFunds: FundRequests;
  netWorth: NetWorthRequests;
  file: StatementRequests;
  document: DocumentRequests;
  documentFolder: FolderRequests;
  onboarding: OnboardingRequests;
  tours: TourRequests;
  security: SecurityRequests;
  email: EmailRequests;
  analytics: AnalyticsRequests;
  account: AccountRequests;
  appMode: AppModeRequests;
  family: FamilyRequests;
  background: NotificationRequests;
  portal: PortalRequests;
  demat: DematRequests;
  epf: EpfRequests;
  ppf: PpfRequests;
  nps: NpsRequests;
  credentials: CredentialRequests;
  deposits: DepositRequests;
  insurance: InsuranceRequests;
  otherAssets: OtherAssetRequests;
  realEstate: RealEstateRequests;
  liabilities: LoanRequests;
  notes: NoteRequests;
  backup: BackupRequests;
  update: UpdateRequests;
  app: AppRequests;
  support: SupportRequests;
  window: WindowRequests;
  logger: LogRequests;
}
