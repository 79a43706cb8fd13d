/** Which member of the family a folio belongs to. What the user has set by hand stays. */
import { BaseRepository } from "../../store/base-repository";

export class MutualFundFolioProfileRepository extends BaseRepository {
  assignFromImport(folioId: number, profileId: number): void {
    this.run(
      `INSERT INTO mutual_fund_folio_profiles (folio_id, profile_id, source) VALUES (?, ?, 'import')
       ON CONFLICT (folio_id) DO UPDATE
         SET profile_id = excluded.profile_id, updated_at = CURRENT_TIMESTAMP
         WHERE source = 'import'`,
      [folioId, profileId],
    );
  }

  setFromUser(folioId: number, profileId: number): void {
    this.run(
      `INSERT INTO mutual_fund_folio_profiles (folio_id, profile_id, source) VALUES (?, ?, 'manual')
       ON CONFLICT (folio_id) DO UPDATE
         SET profile_id = excluded.profile_id, source = 'manual', updated_at = CURRENT_TIMESTAMP`,
      [folioId, profileId],
    );
  }

  clearProfile(folioId: number): void {
    this.run("DELETE FROM mutual_fund_folio_profiles WHERE folio_id = ?", [folioId]);
  }
}
