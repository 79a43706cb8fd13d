/** The household's records of a computer in a story: kept by the requests that the pages send. */
import type { RequestRegistry } from "../../core/app/requests";
import { saveStatement } from "../../core/funds/import/statement-save";
import { AppModeService } from "../../core/sync/app-mode";
import { readingOf } from "../statements/reading-of";
import { smallStatement } from "../statements/small-statement";

/** A record counts as there only with whom and what it belongs to. */
export const RECORD_TEXTS = [
  `SELECT fixed_deposits.display_name AS text FROM fixed_deposits
   JOIN fixed_deposit_profiles ON fixed_deposit_id = fixed_deposits.id
   JOIN profiles ON profiles.id = fixed_deposit_profiles.profile_id AND profiles.name = fixed_deposits.display_name
   JOIN profile_links ON profile_links.profile_id = profiles.id AND entity_table = 'pans'
   ORDER BY fixed_deposits.id`,
  `SELECT folio_number AS text FROM mutual_fund_folios
   WHERE (SELECT COUNT(*) FROM mutual_fund_transactions WHERE folio_id = mutual_fund_folios.id) = 4
   ORDER BY id`,
];

interface Answer {
  blocked?: true;
  success?: boolean;
  status?: string;
  profile?: { id: number };
}

/** A member with a PAN and a deposit, all by this name. Answers whether the write guard let it through. */
export async function keepMember(requests: RequestRegistry, name: string): Promise<boolean> {
  const ask = async (operation: string, ...args: unknown[]) => {
    const answer = (await requests.answer(operation, args, null)) as Answer;
    if (answer.blocked || answer.success || answer.status === "success") return answer;
    throw new Error(`${operation}: ${JSON.stringify(answer)}`);
  };
  const { profile } = await ask("family.createProfile", { name });
  if (!profile) return false;
  const profileId = profile.id;
  const panValue = `PAN of ${name}`;
  await ask("family.addProfilePan", { profileId, panValue });
  const links = [{ profile_id: profileId, role: "investor", display_order: 0 }];
  const deposit = { display_name: name, institution_name: "State Bank" };
  const { blocked } = await ask("deposits.fixedDeposits.createDeposit", deposit, links);
  return !blocked;
}

/** A statement with one folio of this number. */
export function importFolio(folioNumber: string): boolean {
  if (!AppModeService.getInstance().canWrite()) return false;
  const statement = smallStatement();
  const folios = statement.folios.map((folio) => ({ ...folio, folioNumber }));
  saveStatement(readingOf({ ...statement, folios }), new Map());
  return true;
}
