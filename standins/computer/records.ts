/** The household's records of a computer in a story: kept by the requests that the pages send. */
import { AsyncLocalStorage } from "node:async_hooks";
import type { RequestRegistry } from "../../core/app/requests";
import { VantrelApiClient } from "../../core/data-service/api-client";
import { saveStatement } from "../../core/funds/import/statement-save";
import { AppModeService } from "../../core/notices/app-mode";
import { EventBroadcaster } from "../../core/notices/event-broadcaster";
import { platform } from "../../core/platform/platform";
import {
  goldSilver,
  miscAssets,
  properties,
  vehicles,
} from "../../core/records/assets/asset-kinds";
import { savingsAccounts } from "../../core/records/deposits/deposit-kinds";
import { healthPolicies, lifePolicies } from "../../core/records/insurance/policy-kinds";
import { loanKind } from "../../core/records/loans/loan-kind";
import type { LinkTable } from "../../core/records/record-kind";
import { readingOf } from "../statements/reading-of";
import { smallStatement } from "../statements/small-statement";

/** What belongs to members of the family: by which request it is kept, and as whose. */
const BELONGINGS: [request: string, kind: Owned, role: string, fields?: object][] = [
  ["realEstate.properties.createProperty", properties, "owner", { property_type: "residential" }],
  ["otherAssets.vehicles.assets.createVehicle", vehicles, "owner", { vehicle_type: "car" }],
  ["otherAssets.goldSilver.assets.createAsset", goldSilver, "owner", { asset_type: "sgb" }],
  ["otherAssets.misc.assets.createAsset", miscAssets, "owner"],
  ["deposits.savings.createAccount", savingsAccounts, "holder"],
  ["insurance.life.createPolicy", lifePolicies, "insured"],
  ["insurance.health.createPolicy", healthPolicies, "insured"],
];

/**
 * The little of a record kind that the queries need: its table, and the table that links it to
 * profiles. With so small a shape, accountsOf can build one by hand where no full record kind is
 * at hand.
 */
interface Owned {
  table: string;
  links: { links: Pick<LinkTable, "table" | "record"> };
}

/** The names of all records of a kind that are still their owner's. */
function ownedIn({ table, links: { links } }: Owned, name = "display_name"): string {
  // The joins drop a record that has no link, or whose linked profile bears another name. The
  // column profile_id stands without its table, so only one of the joined tables may have a column
  // of that name.
  return `SELECT ${name} AS text FROM ${table} JOIN ${links.table} ON ${links.record} = ${table}.id
    JOIN profiles ON profiles.id = profile_id AND profiles.name = ${name}`;
}

/**
 * For "ppf" this gives the table ppf_accounts, linked through ppf_account_profiles by the column
 * ppf_account_id.
 */
function accountsOf(scheme: "ppf" | "nps"): Owned {
  const links = { table: `${scheme}_account_profiles`, record: `${scheme}_account_id` };
  return { table: `${scheme}_accounts`, links: { links } };
}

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
  [
    ...BELONGINGS.map(([, kind]) => ownedIn(kind)),
    ownedIn(loanKind),
    ownedIn(accountsOf("ppf"), "account_number"),
    ownedIn(accountsOf("nps"), "pran"),
    `SELECT loans.display_name FROM loans JOIN loan_properties ON loan_id = loans.id
     JOIN real_estate_properties AS homes
       ON homes.id = property_id AND homes.display_name = loans.display_name`,
    `SELECT policies.display_name FROM vehicle_insurance_policies AS policies
     JOIN vehicle_insurance_policy_vehicles ON policy_id = policies.id
     JOIN vehicles ON vehicles.id = vehicle_id AND vehicles.display_name = policies.display_name`,
    `SELECT deposits.display_name FROM recurring_deposits AS deposits
     JOIN savings_accounts AS accounts
       ON accounts.id = savings_account_id AND accounts.display_name = deposits.display_name`,
    "SELECT title FROM credentials",
  ].join(" INTERSECT "),
  `SELECT boid AS text FROM demat_dp_details AS accounts
   JOIN demat_account_holders AS holders ON holders.id = demat_account_holder_id
   JOIN credentials ON credentials.id = credential_id AND username = boid
   JOIN emails ON emails.id = email_id
   WHERE (SELECT COUNT(*) FROM demat_stock_holdings WHERE demat_dp_detail_id = accounts.id) = 2
   ORDER BY accounts.id`,
  `SELECT uan AS text FROM epf_accounts
   JOIN credentials ON credentials.id = credential_id AND username = REPLACE(uan, ' ', '')
   ORDER BY epf_accounts.id`,
];

/**
 * The fields that the callers here look at in an answer. All are optional, since an answer carries
 * only those that fit its request; the ids serve to link later records to earlier ones.
 */
interface Answer {
  blocked?: true;
  success?: boolean;
  status?: string;
  error?: string;
  profile?: { id: number };
  property?: { id: number };
  vehicle?: { id: number };
  account?: { id: number };
}

/**
 * A class of its own lets keep tell a refused write from every other failure.
 */
class Blocked extends Error {}

/** Answers whether the write guard let all of it through. */
async function keep(
  requests: RequestRegistry,
  work: (ask: (operation: string, ...args: unknown[]) => Promise<Answer>) => Promise<unknown>,
): Promise<boolean> {
  try {
    // The first answer that isn't a success throws, which ends the work: later steps are not asked
    // for, while what earlier steps have kept stays.
    await work(async (operation, ...args) => {
      const answer = (await requests.answer(operation, args, null)) as Answer;
      // This has to come before the test for success, or a refusal would end as an ordinary error
      // instead of as false.
      if (answer.blocked) throw new Blocked();
      // Success is told in two ways, as a flag or as a status, and either will do.
      if (answer.success || answer.status === "success") return answer;
      throw new Error(`${operation}: ${JSON.stringify(answer)}`);
    });
    return true;
  } catch (error) {
    // Only a refusal becomes false. Any other failure goes on to the caller, so that it can't pass
    // for a blocked write.
    if (error instanceof Blocked) return false;
    throw error;
  }
}

/** A member with a PAN and a deposit, all by this name. */
export function keepMember(requests: RequestRegistry, name: string): Promise<boolean> {
  return keep(requests, async (ask) => {
    const { profile } = await ask("family.createProfile", { name });
    // The PAN and the deposit both refer to this id, so the profile has to be kept first.
    const profileId = profile?.id;
    await ask("family.addProfilePan", { profileId, panValue: `PAN of ${name}` });
    const links = [{ profile_id: profileId, role: "investor", display_order: 0 }];
    // The deposit bears the profile's name because the first query of RECORD_TEXTS compares the
    // two. It also asks for the PAN's link, so a member kept only in part is not listed.
    const deposit = { display_name: name, institution_name: "State Bank" };
    await ask("deposits.fixedDeposits.createDeposit", deposit, links);
  });
}

/** What somebody owns, owes and is insured for, each thing by this name. */
export function keepBelongings(requests: RequestRegistry, name: string): Promise<boolean> {
  return keep(requests, async (ask) => {
    const { profile } = await ask("family.createProfile", { name });
    const people = (role: string) => [{ profile_id: profile?.id, role, display_order: 0 }];
    const record = { display_name: name, current_value: 100_000 };
    // Collects the answers of all the requests in the loop, so that the ids of the home, the
    // vehicle and the savings account are at hand afterwards. A later answer replaces equal keys
    // of an earlier one.
    const kept: Answer = {};
    for (const [request, , role, fields] of BELONGINGS) {
      Object.assign(kept, await ask(request, { ...record, ...fields }, people(role)));
    }
    const { property, vehicle, account } = kept;
    // The loan, the vehicle's policy and the recurring deposit each point to something kept in the
    // loop above, so they can only follow it. RECORD_TEXTS also compares the names on both sides
    // of these links.
    const homes = [{ property_id: property?.id, display_order: 0 }];
    const loan = { ...record, loan_type: "home_loan" };
    await ask("liabilities.loans.createLoan", loan, people("borrower"), [], homes);
    const vehicles = [{ vehicle_id: vehicle?.id, display_order: 0 }];
    await ask("insurance.vehicle.createPolicy", record, vehicles);
    const deposit = { ...record, savings_account_id: account?.id };
    await ask("deposits.recurringDeposits.createDeposit", deposit, []);

    // For these two kinds of account the name goes into the number, as that is the column which
    // RECORD_TEXTS reads for them.
    const ppf = { account_number: name, member_name: name, current_value: 1 };
    await ask("ppf.createOrUpdateAccount", ppf, profile?.id);
    const nps = { pran: name, member_name: name, tier1_current_value: 1 };
    await ask("nps.createOrUpdateAccount", nps, profile?.id);
    // The queries for belongings are joined by INTERSECT, so a name is listed only once this last
    // record is there as well as all the others.
    await ask("credentials.create", { title: name, password: "a saved password" });
  });
}

/** A statement with one folio of this number. */
export function importFolio(folioNumber: string): boolean {
  // The statement is saved directly and not by a request through keep, so the mode has to be asked
  // here.
  if (!AppModeService.getInstance().canWrite()) return false;
  const statement = smallStatement();
  // Copies the folios with the new number and leaves the rest of them alone. RECORD_TEXTS lists a
  // folio only with exactly four transactions.
  const folios = statement.folios.map((folio) => ({ ...folio, folioNumber }));
  saveStatement(readingOf({ ...statement, folios }), new Map());
  return true;
}

// --- what the portals' windows read ----------------------------------------------------------------

const PRICES_MS = 4000;

/** The data service of a story takes its time, so that anything can happen while a capture is saved. */
export function answerPrices(): void {
  const service = VantrelApiClient.getInstance();
  // The method is taken out before it is replaced; looked up later, it would be the replacement,
  // which would call itself without end.
  const { post } = service;
  Object.assign(service, {
    post: async (path: string, body: { isins: string[] }) => {
      if (!path.includes("/equity/")) return post.call(service, path, body);
      await platform().clock.sleep(PRICES_MS);
      // Each ISIN asked for gets the price 10, under its own key: "INE002A01018" gives { isin:
      // "INE002A01018", close_price: 10 }.
      const prices = body.isins.map((isin) => [isin, { isin, close_price: 10 }]);
      return { prices: Object.fromEntries(prices) };
    },
  });
}

/** What the window was told to have been saved. */
const saved: string[] = [];

/** An answer doesn't say what it is for, and two captures can be on their way at once. */
const capturing = new AsyncLocalStorage<string>();

/**
 * Hands out a copy, so that callers can't change the list itself.
 */
export const listCaptured = (): string[] => [...saved];

/** Answers at once; whether the provident fund's account is saved is known by then. */
export function capture(name: string): void {
  const events = EventBroadcaster.getInstance();
  const stopEpf = events.on("epfo-data-ready", ({ outcome }) => {
    if (outcome === "saved") saved.push(`${name} EPF`);
  });
  // The number is the same text that is noted as saved, so the two can be compared. For the name
  // "A 1" it is "A 1 EPF", and the last query of RECORD_TEXTS expects the username "A1EPF" with
  // it.
  events.emitToBackendOnly("epfo-payload-ready", {
    member_name: name,
    uan: `${name} EPF`,
    password: "of the portal",
    total_epf_balance: 1,
    verification: true,
    missing: [],
  });
  // The listener lives only while the event is being emitted, so it can't note the outcome of
  // another capture under this name. An outcome told later would go unnoticed.
  stopEpf();

  const stop = events.on("cdsl-data-ready", ({ outcome }) => {
    // Every capture under way hears every outcome. With "A" and "B" both waiting, the store holds
    // "A" when A's outcome is told, so B's listener goes on waiting. Captures under way together
    // therefore need different names.
    if (capturing.getStore() !== name) return;
    stop();
    if (outcome === "saved") saved.push(name);
  });
  // Two holdings, because RECORD_TEXTS lists a demat account only with exactly two.
  const portfoliodetail = ["INE002A01018", "INE009A01021"].map((isinCode) => {
    return { isinCode, isinDesc: "A SHARE EQUITY", currentBalance: 5 };
  });
  // The login and the boid are both the name, as the query for demat accounts wants them equal.
  const payload = {
    credentials: { loginId: name, password: "of the portal" },
    userProfile: { username: name, phone: "9800000000", email: "asha@example.com" },
    boids: [
      {
        dpDetails: { boid: name, dpName: "A Bank", registeredFor: "", category: "" },
        holdingDetails: { portfoliodetail },
      },
    ],
  };
  // The store follows all asynchronous work started inside run, even across the wait for prices.
  // Emitted outside it, the outcome would find no name and the listener above would never match.
  capturing.run(name, () => events.emitToBackendOnly("cdsl-payload-ready", payload));
}
