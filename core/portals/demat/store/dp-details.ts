/** The demat accounts, each with its number at the depository, the BOID. */
import { CapturedRepository, type Synced } from "./captured-repository";

interface DematDpDetail extends Synced {
  id: number;
  demat_account_holder_id: number | null;
  boid: string;
  dp_name: string | null;
  registered_for: string | null;
  category: string | null;
}

const KEY = ["boid"] as const;
const COLUMNS = [
  "demat_account_holder_id",
  "dp_name",
  "registered_for",
  "category",
  "last_synced_at",
  "last_sync_type",
] as const;

export class DematDpDetailRepository extends CapturedRepository<
  DematDpDetail,
  (typeof KEY)[number],
  (typeof COLUMNS)[number]
> {
  constructor() {
    super("demat_dp_details", KEY, COLUMNS);
  }

  getDpDetailById(id: number): DematDpDetail | undefined {
    return this.getById(id);
  }

  createOrUpdateDpDetail(fields: Parameters<typeof this.createOrUpdate>[0]): DematDpDetail {
    const boid = fields.boid.trim();
    if (!boid) throw new Error("BOID cannot be empty.");
    return this.createOrUpdate({ ...fields, boid });
  }

  /** The BOIDs of all accounts that are reached by this login. */
  listBoidsOfLogin(credentialId: number): string[] {
    const rows = this.all<{ boid: string }>(
      `SELECT boid FROM demat_dp_details
         JOIN demat_account_holders h ON h.id = demat_account_holder_id
       WHERE credential_id = ?`,
      [credentialId],
    );
    return rows.map(({ boid }) => boid);
  }

  /** With its holdings, and the link to whom it belongs. */
  deleteById(id: number): void {
    this.run("DELETE FROM demat_dp_details WHERE id = ?", [id]);
  }
}
