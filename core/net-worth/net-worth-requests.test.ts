import { beforeEach, describe, expect, it } from "vitest";
import type { EntityRole } from "../../common/records/household";
import { ASSET_NAMES, type NetWorthRequests } from "../../common/records/net-worth";
import { RequestRegistry } from "../app/requests";
import { ManualClock } from "../platform/clock";
import { goldSilver, properties, vehicles } from "../records/assets/asset-kinds";
import { createCredential } from "../records/credentials/household-logins";
import {
  fixedDeposits,
  recurringDeposits,
  savingsAccounts,
} from "../records/deposits/deposit-kinds";
import { createProfile } from "../records/family/household-people";
import { HOLDINGS } from "../records/holdings";
import { loanKind } from "../records/loans/loan-kind";
import { NoteRepository } from "../records/notes/note-repository";
import { recordRequests } from "../records/record-service";
import { EpfAccountService } from "../records/retirement/epf-accounts";
import { NpsAccountService, PpfAccountService } from "../records/retirement/hand-kept-accounts";
import { stored } from "../records/test-answers";
import { makeOlder, openTestVault, type TestVault } from "../store/test-vault";
import { netWorth } from "./net-worth-requests";

const requests = new RequestRegistry({
  checkWriteAllowed: () => true,
  blockingGate: () => undefined,
});
requests.add(netWorth.requests);
const ask = (...selection: string[][]) =>
  requests.answer("netWorth.getSnapshot", selection, null) as Promise<
    ReturnType<NetWorthRequests["getSnapshot"]>
  >;
const read = async (...selection: string[][]) => stored(await ask(...selection)).data;
const totals = async (...selection: string[][]) => (await read(...selection)).snapshot.totals;
const labels = async () =>
  (await read()).buckets.map(({ name, secondaryLabel }) => `${name} ${secondaryLabel}`);

const is = (role: EntityRole, ...members: string[]) =>
  members.map((member, display_order) => ({ profile_id: Number(member), role, display_order }));

let vault: TestVault;
let ravi: string;
let asha: string;

beforeEach(async () => {
  vault = await openTestVault({ clock: new ManualClock(Date.parse("2025-06-15T04:30:00Z")) });
  ravi = String(createProfile({ name: "Ravi Rao" }));
  asha = String(createProfile({ name: "Asha Rao" }));
});

const exec = (sql: string) => vault.database.getDatabase().exec(sql);

function addSavings() {
  const salary = { display_name: "Salary", current_balance: 250000.5 };
  const accounts = recordRequests(savingsAccounts);
  const { id } = stored(accounts.createAccount(salary, is("holder", ravi, asha))).account;
  const fixed = {
    display_name: "Emergency fund",
    savings_account_id: id,
    principal_amount: 100000,
    investment_date: "2024-01-01",
    maturity_date: "2026-01-01",
    interest_rate: 7,
    interest_payout: "maturity" as const,
  };
  stored(recordRequests(fixedDeposits).createDeposit(fixed, []));
  const recurring = {
    display_name: "Holiday",
    institution_name: "Post office",
    monthly_installment: 5000,
    start_date: "2025-01-10",
    maturity_date: "2026-01-10",
    interest_rate: 6.5,
  };
  stored(recordRequests(recurringDeposits).createDeposit(recurring, is("investor", asha)));
  EpfAccountService.createOrUpdateAccount(
    { uan: "1", member_name: "R", total_epf_balance: 800000 },
    Number(ravi),
  );
  NpsAccountService.createOrUpdateAccount(
    { pran: "1", member_name: "R", tier1_current_value: 250000, tier2_current_value: 50000 },
    Number(ravi),
  );
  PpfAccountService.createOrUpdateAccount(
    { account_number: "1", member_name: "A", current_value: 500000 },
    Number(asha),
  );
}

function addPossessions() {
  const gold = {
    display_name: "Gold",
    asset_type: "gold_jewellery",
    current_value: 550000,
  } as const;
  stored(recordRequests(goldSilver).createAsset(gold, is("owner", asha)));
  const car = { display_name: "Car", vehicle_type: "car", current_value: 400000 } as const;
  stored(recordRequests(vehicles).createVehicle(car, is("owner", ravi)));
  const house = {
    display_name: "House",
    property_type: "residential",
    current_value: 7500000,
  } as const;
  stored(recordRequests(properties).createProperty(house, []));
  const loans = recordRequests(loanKind);
  const home = { display_name: "Home", loan_type: "home_loan", current_outstanding: 2000000 };
  stored(loans.createLoan(home, is("borrower", asha), [], []));
  const over = { display_name: "Over", current_outstanding: 90000, loan_end_date: "2025-06-14" };
  stored(loans.createLoan(over, is("borrower", ravi), [], []));
}

describe("a household", () => {
  beforeEach(addSavings);

  it("is worth what its savings are", async () => {
    const { snapshot } = await read();
    expect(snapshot.totals).toEqual({
      netWorth: 1991037.5,
      totalAssets: 1991037.5,
      totalLiabilities: 0,
      totalLifeCover: 0,
      marketDayChange: null,
    });
    const { retirement, deposits } = snapshot.breakdown.assets;
    expect([retirement.marketValue, deposits.marketValue]).toEqual([1600000, 391037.5]);
    expect(await labels()).toEqual(["Asha Rao ₹5.30 L", "Ravi Rao ₹14.61 L"]);
    expect(await totals([ravi])).toMatchObject({ netWorth: 1460630.5 });
    // Neither a name twice nor one that nobody has changes anything.
    expect(await totals([ravi, ravi, "99", "NON_LINKED"])).toEqual(await totals([ravi]));
  });

  it("isn't worth an amount that is no number", async () => {
    exec("UPDATE ppf_accounts SET current_value = 9e999");
    expect(await totals()).toMatchObject({ netWorth: 1491037.5 });
  });

  it("is told however much was typed in", async () => {
    exec("UPDATE ppf_accounts SET current_value = 1e308");
    exec("UPDATE epf_accounts SET total_epf_balance = 1e308");
    expect(await totals()).toMatchObject({ netWorth: Number.MAX_VALUE });
  });

  it("less what it owes", async () => {
    addPossessions();
    expect(await totals()).toMatchObject({
      netWorth: 8441037.5,
      totalAssets: 10441037.5,
      totalLiabilities: 2000000,
    });
    expect(await labels()).toEqual(["Asha Rao -₹9.20 L", "Ravi Rao ₹18.61 L", "Unlinked ₹75 L"]);
  });

  it("is shown from an older vault that may not be changed yet", async () => {
    addPossessions();
    const { database, key } = vault;
    makeOlder(database.getDatabase(), 0);
    database.close();
    await database.openDatabase(key, undefined, { deferSchema: true, readonly: true });
    // In such a vault a fixed deposit has no interest rate.
    expect(await totals()).toMatchObject({ netWorth: 8441037.5 - 10630 });
    expect(await labels()).toHaveLength(3);
  });
});

it("tells the pinned note and the number of papers whatever is selected", async () => {
  addSavings();
  const notes = new NoteRepository();
  notes.create("Other", null);
  const texts = ["Locker  12 ", " ", "with\nuncle"].map((text) => ({ type: "text", text }));
  const { id } = notes.create("Keys", JSON.stringify({ type: "doc", content: texts }));
  for (const selection of [[], [[]], [[asha]]]) {
    const { snapshot, buckets } = await read(...selection);
    expect(snapshot.pinnedNote).toBeNull();
    expect(snapshot.breakdown.vault.notes.count).toBe(2);
    expect(buckets).toHaveLength(2);
  }
  notes.setPinned(id, true);
  createCredential({ title: "Bank", password: "x" });
  const { snapshot } = await read([]);
  expect(snapshot).toEqual({
    version: 1,
    meta: { computedAt: "2025-06-15T04:30:00.000Z", lastUpdated: null },
    totals: {
      netWorth: 0,
      totalAssets: 0,
      totalLiabilities: 0,
      totalLifeCover: 0,
      marketDayChange: null,
    },
    breakdown: {
      assets: each({ marketValue: 0 }, ASSET_NAMES.join(" ")),
      insurance: each({ coverAmount: 0 }, "life health vehicle"),
      vault: { notes: { count: 2 }, documents: { count: 0 }, passwords: { count: 1 } },
      liabilities: each({ outstanding: 0 }, "home personal vehicle credit other"),
    },
    pinnedNote: { id, title: "Keys", text: "Locker 12 with uncle", updatedAt: expect.any(String) },
  });
  notes.update(id, { body: " As older\n notes are" });
  expect((await read()).snapshot.pinnedNote?.text).toBe("As older notes are");
});

const each = (figure: object, names: string) =>
  Object.fromEntries(names.split(" ").map((name) => [name, figure]));

describe("what has a price", () => {
  beforeEach(() => {
    exec(`
      INSERT INTO pans (id, pan) VALUES (1, 'abcpr1234k');
      INSERT INTO profile_links (profile_id, entity_table, entity_id, is_primary)
        VALUES (${ravi}, 'pans', 1, 1);
      INSERT INTO mutual_fund_amcs (id, name) VALUES (1, 'Alpha');
      INSERT INTO mutual_fund_schemes (amc_id, name, isin, nav, prev_nav, created_at, updated_at)
        VALUES (1, 'Flexi', 'INF1', 22, 20, '', '2025-06-14T10:00:00.000Z');
      INSERT INTO mutual_fund_folios (id, folio_number, isin, closing_units, created_at, updated_at)
        VALUES (1, '1', 'INF1', 100, '', '');
      INSERT INTO mutual_fund_folio_profiles (folio_id, profile_id, source)
        VALUES (1, ${ravi}, 'manual');
      INSERT INTO demat_dp_details (id, boid) VALUES (1, '1');
      INSERT INTO demat_dp_profiles (demat_dp_detail_id, profile_id, source)
        VALUES (1, ${asha}, 'manual');
      INSERT INTO demat_stock_holdings (demat_dp_detail_id, isin, current_balance, isin_close_price)
        VALUES (1, 'INE1', 10, 50)`);
  });

  it("changes by the day, in part where a price of the day before is missing", async () => {
    const funds = { valueChange: 200, percentage: 10 };
    expect(await totals()).toMatchObject({
      netWorth: 2700,
      marketDayChange: { ...funds, partial: true },
    });
    expect(await totals([ravi])).toMatchObject({ marketDayChange: { ...funds, partial: false } });
    expect(await totals([asha])).toMatchObject({ netWorth: 500, marketDayChange: null });
    exec(`INSERT INTO equity_prices (isin, close_price, prev_close_price, created_at, updated_at)
          VALUES ('INE1', 60, 50, '', '2025-06-14T11:00:00.000Z')`);
    const { snapshot } = await read();
    expect(snapshot.meta.lastUpdated).toBe("2025-06-14T11:00:00.000Z");
    expect(snapshot.totals.marketDayChange).toEqual({
      valueChange: 300,
      percentage: 12,
      partial: false,
    });
  });

  it("names the PAN of who has funds", async () => {
    addSavings();
    const { buckets } = await read([]);
    expect(buckets).toEqual([
      {
        identifier: asha,
        type: "ACCOUNT_PROFILE",
        name: "Asha Rao",
        metadata: { profileId: Number(asha) },
        secondaryLabel: "₹5.31 L",
      },
      {
        identifier: ravi,
        type: "ACCOUNT_PROFILE",
        name: "Ravi Rao",
        metadata: { profileId: Number(ravi), pan: "ABCPR1234K" },
        secondaryIdentifier: { type: "pan", value: "ABCPR1234K" },
        secondaryLabel: "₹14.63 L",
      },
    ]);
  });
});

describe("a failure", () => {
  /** Each read of the table fails, as on a damaged disk. */
  const damage = (table: string) =>
    exec(`CREATE TEMP VIEW ${table} AS SELECT * FROM main.${table} WHERE json('damaged')`);

  it.each(["profiles", "mutual_fund_schemes", "demat_stock_holdings", ...Object.keys(HOLDINGS)])(
    "of %s leaves no figure that lacks it",
    async (table) => {
      addSavings();
      damage(table);
      expect(await ask()).toEqual({
        success: false,
        message: "An unexpected error occurred while loading net worth.",
      });
    },
  );

  it("to count the papers hides no figure", async () => {
    addSavings();
    damage("credentials");
    const { totals, breakdown } = (await read()).snapshot;
    expect(totals.netWorth).toBe(1991037.5);
    expect(breakdown.vault).toEqual(each({ count: 0 }, "notes documents passwords"));
  });

  it("is a locked vault", async () => {
    vault.database.close();
    expect(await ask()).toEqual({
      success: false,
      message: "Database connection is not available. Please re-authenticate to continue.",
    });
  });
});
