/** Which member of the family a demat account belongs to. What the user has set by hand stays. */
import { BaseRepository } from "../../../store/base-repository";

export class DematDpProfileRepository extends BaseRepository {
  setFromUser(dpId: number, profileId: number): void {
    this.run(
      `INSERT INTO demat_dp_profiles (demat_dp_detail_id, profile_id, source)
       VALUES (?, ?, 'manual')
       ON CONFLICT (demat_dp_detail_id) DO UPDATE
         SET profile_id = excluded.profile_id, source = 'manual', updated_at = CURRENT_TIMESTAMP`,
      [dpId, profileId],
    );
  }

  assignFromPortal(dpId: number, profileId: number): void {
    this.run(
      `INSERT INTO demat_dp_profiles (demat_dp_detail_id, profile_id, source)
       VALUES (?, ?, 'portal')
       ON CONFLICT (demat_dp_detail_id) DO UPDATE
         SET profile_id = excluded.profile_id, updated_at = CURRENT_TIMESTAMP
         WHERE source = 'portal' AND profile_id <> excluded.profile_id`,
      [dpId, profileId],
    );
  }

  clearProfile(dpId: number): void {
    this.run("DELETE FROM demat_dp_profiles WHERE demat_dp_detail_id = ?", [dpId]);
  }
}
