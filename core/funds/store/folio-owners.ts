/** Which member of the family a folio belongs to. */
import { OwnerTable } from "../../store/owner-table";

export class MutualFundFolioProfileRepository extends OwnerTable {
  constructor() {
    super("mutual_fund_folio_profiles", "folio_id");
  }
}
