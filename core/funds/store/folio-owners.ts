/** Which member of the family a folio belongs to. What the user has set by hand stays. */
import { BaseRepository } from "../../store/base-repository";

export class MutualFundFolioProfileRepository extends BaseRepository {
  /** `mayMove` is false when this is only for a folio that nobody owns yet. */
  assignFromImport(folioId: number, profileId: number, mayMove = true): void {
    this.run(
      `INSERT INTO mutual_fund_folio_profiles (folio_id, profile_id, source) VALUES (?, ?, 'import')
       ON CONFLICT (folio_id) DO UPDATE
         SET profile_id = excluded.profile_id, updated_at = CURRENT_TIMESTAMP
         WHERE source = 'import' AND ?`,
      [folioId, profileId, Number(mayMove)],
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
