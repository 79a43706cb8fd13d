/** Which member of the family a folio belongs to. What the user has set by hand stays. */
import { BaseRepository } from "../../store/base-repository";

export interface FolioOwner {
  profileId: number;
  profileName: string;
  source: "import" | "manual";
}

export class MutualFundFolioProfileRepository extends BaseRepository {
  getProfileForFolio(folioId: number): FolioOwner | null {
    const owner = this.get<FolioOwner>(
      `SELECT o.profile_id AS profileId, p.name AS profileName, o.source
       FROM mutual_fund_folio_profiles o JOIN profiles p ON p.id = o.profile_id
       WHERE o.folio_id = ?`,
      [folioId],
    );
    return owner ?? null;
  }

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
