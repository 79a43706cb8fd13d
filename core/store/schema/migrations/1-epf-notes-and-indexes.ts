/** Notes on EPF accounts, and indexes for the links, folios and documents that are read most. */
import type { Connection } from "../../connection";
import { addColumnIfMissing } from "../columns";
import { RAISE_VERSION } from "../version-tracking";

/**
 * Each entry is the tail of a CREATE INDEX statement. Column order counts: the first index serves
 * a search by profile_id, alone or with entity_table, but not one by entity_table alone.
 */
const INDEXES = [
  "profile_links_by_profile ON profile_links (profile_id, entity_table)",
  "documents_by_folder ON documents (folder_id, status, updated_at)",
  "document_links_by_document ON document_links (doc_id)",
  "document_sync_by_email ON document_sync (email_id)",
  "mutual_fund_schemes_by_amc ON mutual_fund_schemes (amc_id)",
  "mutual_fund_transactions_by_folio ON mutual_fund_transactions (folio_id, date)",
  "mutual_fund_folio_emails_by_email ON mutual_fund_folio_emails (email_id)",
  "mutual_fund_folio_phones_by_phone ON mutual_fund_folio_phones (phone_id)",
  "mutual_fund_folio_pans_by_pan ON mutual_fund_folio_pans (pan_id)",
  "mutual_fund_folio_profiles_by_profile ON mutual_fund_folio_profiles (profile_id)",
  "demat_dp_details_by_holder ON demat_dp_details (demat_account_holder_id)",
  "demat_dp_profiles_by_profile ON demat_dp_profiles (profile_id)",
];

export function addEpfNotesAndIndexes(db: Connection): void {
  // SQLite has no IF NOT EXISTS for columns, and a second ADD COLUMN would throw and roll back all
  // steps. Existing rows get NULL.
  addColumnIfMissing(db, "epf_accounts", "notes", "TEXT");
  // IF NOT EXISTS compares names only: an index of the same name over other columns would stay as
  // it is.
  for (const index of INDEXES) db.exec(`CREATE INDEX IF NOT EXISTS ${index}`);
  // Separate from `user_version`, which `runStep` sets once this function returns.
  db.exec(`${RAISE_VERSION} WHERE id = 1`);
}
