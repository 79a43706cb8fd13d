/** The fund houses, also called AMCs, by their names in the statements. */
import type { ImportSaveResult } from "../../../common/records/statements";
import { BaseRepository } from "../../store/base-repository";

export class AmcRepository extends BaseRepository {
  saveAMC(name: string, statementId: number): ImportSaveResult {
    const known = this.get<{ id: number }>("SELECT id FROM mutual_fund_amcs WHERE name = ?", [
      name,
    ]);
    if (known) return { id: known.id, result: { status: "upToDate" } };
    const { lastInsertRowid } = this.run(
      "INSERT INTO mutual_fund_amcs (name, statement_id) VALUES (?, ?)",
      [name, statementId],
    );
    return { id: Number(lastInsertRowid), result: { status: "created" } };
  }
}
