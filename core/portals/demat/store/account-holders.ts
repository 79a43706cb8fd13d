/** Who signed in at a depository: one row for each login and e-mail address. */
import { CapturedRepository, type Synced } from "./captured-repository";

interface DematAccountHolder extends Synced {
  id: number;
  email_id: number;
  credential_id: number;
  phone_id: number | null;
  user_display_name: string | null;
}

const KEY = ["email_id", "credential_id"] as const;
const COLUMNS = ["phone_id", "user_display_name", "last_synced_at", "last_sync_type"] as const;

export class DematAccountHolderRepository extends CapturedRepository<
  DematAccountHolder,
  (typeof KEY)[number],
  (typeof COLUMNS)[number]
> {
  constructor() {
    super("demat_account_holders", KEY, COLUMNS);
  }

  getAccountHolderById(id: number): DematAccountHolder | undefined {
    return this.getById(id);
  }

  createOrUpdateAccountHolder(
    fields: Parameters<typeof this.createOrUpdate>[0],
  ): DematAccountHolder {
    return this.createOrUpdate(fields);
  }

  /** Of the login by which the account with this BOID was last reached. */
  getCredentialIdOf(boid: string): number | undefined {
    return this.get<Pick<DematAccountHolder, "credential_id">>(
      `SELECT credential_id FROM demat_account_holders h
         JOIN demat_dp_details ON demat_account_holder_id = h.id WHERE boid = ?`,
      [boid],
    )?.credential_id;
  }

  /** Of everybody who has signed in with it, as the portal writes them. */
  listNamesOfLogin(credentialId: number): (string | null)[] {
    const rows = this.all<Pick<DematAccountHolder, "user_display_name">>(
      "SELECT user_display_name FROM demat_account_holders WHERE credential_id = ?",
      [credentialId],
    );
    return rows.map(({ user_display_name }) => user_display_name);
  }

  /** One that no account names any more would keep its login and address from being deleted. */
  deleteWithoutAccounts(): void {
    this.run(
      `DELETE FROM demat_account_holders WHERE NOT EXISTS (
         SELECT 1 FROM demat_dp_details WHERE demat_account_holder_id = demat_account_holders.id)`,
    );
  }

  isLoginNeeded(credentialId: number): boolean {
    const query = "SELECT 1 FROM demat_account_holders WHERE credential_id = ? LIMIT 1";
    return this.get(query, [credentialId]) !== undefined;
  }
}
