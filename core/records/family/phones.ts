/** Phone numbers, as they were typed: one with a country's prefix is another number. */
import type { PhoneRecord } from "../../../common/records/family";
import type { ImportSaveResult } from "../../../common/records/statements";
import { Refusal } from "../../app/refusal";
import { BaseRepository } from "../../store/base-repository";

export class PhoneRepository extends BaseRepository {
  createOrUpdatePhone(given: string): ImportSaveResult {
    // Only outer blanks go. "98450 12345" and "9845012345" stay two numbers.
    const phone = given.trim();
    if (!phone) throw new Refusal("Phone value cannot be empty.");
    const known = this.getPhone(phone);
    if (known) return { id: known.id, result: { status: "upToDate" } };
    const { changes, lastInsertRowid } = this.run("INSERT INTO phones (phone) VALUES (?)", [phone]);
    // Without a new row the id in `lastInsertRowid` would be that of an earlier insert.
    if (!changes) throw new Error("Failed to save phone");
    return { id: Number(lastInsertRowid), result: { status: "created" } };
  }

  getPhone(phone: string): PhoneRecord | undefined {
    return this.get("SELECT * FROM phones WHERE phone = ?", [phone.trim()]);
  }

  getPhoneById(id: number): PhoneRecord | undefined {
    return this.get("SELECT * FROM phones WHERE id = ?", [id]);
  }

  /**
   * Numbers this member can still be given. Those of other members are among them, since phones
   * are shared; `getUnlinked` of the links would leave them out.
   */
  listUnlinkedPhonesForProfile(profileId: number): PhoneRecord[] {
    return this.all(
      `SELECT * FROM phones WHERE NOT EXISTS (
         SELECT 1 FROM profile_links
         WHERE entity_table = 'phones' AND entity_id = phones.id AND profile_id = ?)
       ORDER BY phone`,
      [profileId],
    );
  }
}
