/** Which member of the family a demat account belongs to. */
import { OwnerTable } from "../../../store/owner-table";

export class DematDpProfileRepository extends OwnerTable {
  constructor() {
    super("demat_dp_profiles", "demat_dp_detail_id");
  }
}
