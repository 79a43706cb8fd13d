/** The household's records of a computer in a story: kept by the requests that the pages send. */
import type { RequestRegistry } from "../../core/app/requests";
import { VantrelApiClient } from "../../core/data-service/api-client";
import { saveStatement } from "../../core/funds/import/statement-save";
import { EventBroadcaster } from "../../core/notices/event-broadcaster";
import { platform } from "../../core/platform/platform";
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
  `SELECT homes.display_name AS text FROM real_estate_properties AS homes
   JOIN real_estate_property_profiles AS owners ON owners.property_id = homes.id
   JOIN loan_properties AS financed ON financed.property_id = homes.id
   JOIN loans ON loans.id = financed.loan_id AND loans.display_name = homes.display_name
   JOIN vehicles ON vehicles.display_name = homes.display_name
   JOIN vehicle_insurance_policy_vehicles AS insured ON insured.vehicle_id = vehicles.id
   JOIN life_insurance_policies AS life ON life.display_name = homes.display_name
   JOIN life_insurance_policy_profiles AS lives
     ON lives.policy_id = life.id AND lives.profile_id = owners.profile_id
   JOIN gold_silver_assets AS gold ON gold.display_name = homes.display_name
   JOIN ppf_accounts ON account_number = homes.display_name
   JOIN ppf_account_profiles
     ON ppf_account_id = ppf_accounts.id AND ppf_account_profiles.profile_id = owners.profile_id
   JOIN credentials ON title = homes.display_name
   ORDER BY homes.id`,
  `SELECT boid AS text FROM demat_dp_details AS accounts
   JOIN demat_account_holders AS holders ON holders.id = demat_account_holder_id
   JOIN credentials ON credentials.id = credential_id AND username = boid
   JOIN emails ON emails.id = email_id
   WHERE (SELECT COUNT(*) FROM demat_stock_holdings WHERE demat_dp_detail_id = accounts.id) = 2
   ORDER BY accounts.id`,
  `SELECT uan AS text FROM epf_accounts
   JOIN credentials ON credentials.id = credential_id AND username = uan ORDER BY epf_accounts.id`,
];

interface Answer {
  blocked?: true;
  success?: boolean;
  status?: string;
  error?: string;
  profile?: { id: number };
  property?: { id: number };
  vehicle?: { id: number };
}

class Blocked extends Error {}

/** Answers whether the write guard let all of it through. */
async function keep(
  requests: RequestRegistry,
  work: (ask: (operation: string, ...args: unknown[]) => Promise<Answer>) => Promise<unknown>,
): Promise<boolean> {
  try {
    await work(async (operation, ...args) => {
      const answer = (await requests.answer(operation, args, null)) as Answer;
      if (answer.blocked) throw new Blocked();
      if (answer.success || answer.status === "success") return answer;
      throw new Error(`${operation}: ${JSON.stringify(answer)}`);
    });
    return true;
  } catch (error) {
    if (error instanceof Blocked) return false;
    throw error;
  }
}

/** A member with a PAN and a deposit, all by this name. */
export function keepMember(requests: RequestRegistry, name: string): Promise<boolean> {
  return keep(requests, async (ask) => {
    const { profile } = await ask("family.createProfile", { name });
    const profileId = profile?.id;
    await ask("family.addProfilePan", { profileId, panValue: `PAN of ${name}` });
    const links = [{ profile_id: profileId, role: "investor", display_order: 0 }];
    const deposit = { display_name: name, institution_name: "State Bank" };
    await ask("deposits.fixedDeposits.createDeposit", deposit, links);
  });
}

/** What somebody owns, owes and is insured for, each thing by this name. */
export function keepBelongings(requests: RequestRegistry, name: string): Promise<boolean> {
  return keep(requests, async (ask) => {
    const { profile } = await ask("family.createProfile", { name: `Owner of ${name}` });
    const people = (role: string) => [{ profile_id: profile?.id, role, display_order: 0 }];
    const record = { display_name: name, current_value: 100_000 };
    const { property } = await ask(
      "realEstate.properties.createProperty",
      { ...record, property_type: "residential" },
      people("owner"),
    );
    const { vehicle } = await ask(
      "otherAssets.vehicles.assets.createVehicle",
      { ...record, vehicle_type: "car" },
      people("owner"),
    );
    const jewellery = { ...record, asset_type: "gold_jewellery" };
    await ask("otherAssets.goldSilver.assets.createAsset", jewellery, people("owner"));
    await ask(
      "liabilities.loans.createLoan",
      { display_name: name, loan_type: "home_loan", current_outstanding: 50_000 },
      people("borrower"),
      [],
      [{ property_id: property?.id, display_order: 0 }],
    );
    const policy = { display_name: name, insurer: "LIC", sum_assured: 1, premium_amount: 1 };
    await ask("insurance.life.createPolicy", policy, people("insured"));
    const vehicles = [{ vehicle_id: vehicle?.id, display_order: 0 }];
    await ask("insurance.vehicle.createPolicy", policy, vehicles);
    const account = { account_number: name, member_name: name, current_value: 1 };
    await ask("ppf.createOrUpdateAccount", account, profile?.id);
    await ask("credentials.create", { title: name, password: "a saved password" });
  });
}

/** A statement with one folio of this number. */
export function importFolio(folioNumber: string): boolean {
  if (!AppModeService.getInstance().canWrite()) return false;
  const statement = smallStatement();
  const folios = statement.folios.map((folio) => ({ ...folio, folioNumber }));
  saveStatement(readingOf({ ...statement, folios }), new Map());
  return true;
}

// --- what the portals' windows read ----------------------------------------------------------------

const PRICES_MS = 4000;

/** The data service of a story takes its time, so that anything can happen while a capture is saved. */
export function answerPrices(): void {
  const service = VantrelApiClient.getInstance();
  const { post } = service;
  Object.assign(service, {
    post: async (path: string, body: { isins: string[] }) => {
      if (!path.includes("/equity/")) return post.call(service, path, body);
      await platform().clock.sleep(PRICES_MS);
      const prices = body.isins.map((isin) => [isin, { isin, close_price: 10 }]);
      return { prices: Object.fromEntries(prices) };
    },
  });
}

/** What the window was told to have been saved. */
const saved: string[] = [];

export const listCaptured = (): string[] => [...saved];

/** Answers at once; whether the provident fund's account is saved is known by then. */
export function capture(name: string): void {
  const events = EventBroadcaster.getInstance();
  const stopEpf = events.on("epfo-data-ready", ({ outcome }) => {
    if (outcome === "saved") saved.push(`${name} EPF`);
  });
  events.emitToBackendOnly("epfo-payload-ready", {
    member_name: name,
    uan: `${name} EPF`,
    password: "of the portal",
    total_epf_balance: 1,
    verification: true,
    missing: [],
  });
  stopEpf();

  const stop = events.on("cdsl-data-ready", ({ outcome }) => {
    stop();
    if (outcome === "saved") saved.push(name);
  });
  const portfoliodetail = ["INE002A01018", "INE009A01021"].map((isinCode) => {
    return { isinCode, isinDesc: "A SHARE EQUITY", currentBalance: 5 };
  });
  events.emitToBackendOnly("cdsl-payload-ready", {
    credentials: { loginId: name, password: "of the portal" },
    userProfile: { username: name, phone: "9800000000", email: "asha@example.com" },
    boids: [
      {
        dpDetails: { boid: name, dpName: "A Bank", registeredFor: "", category: "" },
        holdingDetails: { portfoliodetail },
      },
    ],
  });
}
