/** Every feature of the core, by its one door. Only a new feature needs a line here. */
import { application } from "./app/app-requests";
import { type Feature, RequestRegistry } from "./app/requests";
import { support } from "./data-service/support-requests";
import { statementImport } from "./funds/import/import-requests";
import { fundPortfolio } from "./funds/portfolio/portfolio-requests";
import { netWorth } from "./net-worth/net-worth-requests";
import { AppModeService, checkWriteAllowed } from "./notices/app-mode";
import { notices } from "./notices/notice-requests";
import { demat } from "./portals/demat/demat-requests";
import { portals } from "./portals/portal-requests";
import { assets } from "./records/assets/asset-requests";
import { credentials } from "./records/credentials/credential-requests";
import { deposits } from "./records/deposits/deposit-requests";
import { documents } from "./records/documents/document-requests";
import { family } from "./records/family/family-requests";
import { insurance } from "./records/insurance/insurance-requests";
import { loans } from "./records/loans/loan-requests";
import { notes } from "./records/notes/note-requests";
import { retirement } from "./records/retirement/retirement-requests";
import { onboarding } from "./security/onboarding-requests";
import { passwordReset } from "./security/reset/reset-requests";
import { restore } from "./security/restore/restore-requests";
import { security } from "./security/security-requests";
import { backup } from "./sync/backup-requests";
import { googleAccounts } from "./sync/google/email-requests";
import { sync } from "./sync/sync-requests";
import { updates } from "./updates/update-requests";

const features: readonly Feature[] = [
  application,
  notices,
  support,
  onboarding,
  restore,
  security,
  passwordReset,
  sync,
  backup,
  googleAccounts,
  statementImport,
  fundPortfolio,
  portals,
  demat,
  family,
  documents,
  notes,
  credentials,
  deposits,
  retirement,
  assets,
  insurance,
  loans,
  netWorth,
  updates,
];

/** Once per process, before the first window opens. */
export function startFeatures(): RequestRegistry {
  const requests = new RequestRegistry({
    checkWriteAllowed,
    blockingGate: () => AppModeService.getInstance().getSnapshot().primaryBlockingGate,
  });
  for (const feature of features) requests.add(feature.requests);
  for (const feature of features) feature.start?.();
  requests.open();
  return requests;
}
