/** Which member of the family a folio belongs to. */
import { OwnerTable } from "../../store/owner-table";

export class MutualFundFolioProfileRepository extends OwnerTable {
  constructor() {
    super("mutual_fund_folio_profiles", "folio_id");
  }

  /** Who has all folios that statements call this investor's; nobody when several members do. */
  ownerOfInvestor(name: string): number | undefined {
    const found = this.all<{ id: number }>(
      `SELECT DISTINCT profile_id AS id FROM mutual_fund_folio_profiles
         JOIN mutual_fund_folios ON mutual_fund_folios.id = folio_id
       WHERE investor_name = ? COLLATE NOCASE AND investor_name <> ''`,
      [name],
    );
    return found.length === 1 ? found[0]!.id : undefined;
  }
}
