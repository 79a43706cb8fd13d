/** Households made by chance: each figure against a slow sum over the records. */
import { expect, test } from "vitest";
import { DecimalMath, formatRupeesShort } from "../../common/money";
import type { EntityLink, EntityRole } from "../../common/records/household";
import type { NetWorthSnapshot } from "../../common/records/net-worth";
import type { RecordResult } from "../../common/records/results";
import { capitalized } from "../../common/text";
import { seededChance } from "../../standins/statements/random-statement";
import { getPortfolioSummary } from "../funds/portfolio/portfolio";
import { ManualClock } from "../platform/clock";
import {
  getDematAccountsSummary,
  getPortfolioSummary as getStockSummary,
} from "../portals/demat/portfolio";
import { goldSilver, miscAssets, properties, vehicles } from "../records/assets/asset-kinds";
import {
  fixedDeposits,
  recurringDeposits,
  savingsAccounts,
} from "../records/deposits/deposit-kinds";
import { createProfile } from "../records/family/household-people";
import { healthPolicies, lifePolicies, vehiclePolicies } from "../records/insurance/policy-kinds";
import { loanKind } from "../records/loans/loan-kind";
import { recordRequests } from "../records/record-service";
import { EpfAccountService } from "../records/retirement/epf-accounts";
import { NpsAccountService, PpfAccountService } from "../records/retirement/hand-kept-accounts";
import { stored } from "../records/test-answers";
import type { Connection } from "../store/connection";
import { openTestVault } from "../store/test-vault";
import { buildNetWorthSnapshot } from "./snapshot";

const HOUSEHOLDS = 10;
const SELECTIONS = 10;
const NOBODY = "NON_LINKED";

/** What a record has to count for, in ten-millionths of a rupee: units times price has no finer ones. */
interface Counted {
  owner: string;
  place: string;
  amount: bigint;
}

/** The kinds that belong to the first of several members: where each amount stands and counts. */
const KINDS = [
  [savingsAccounts, "holder", "current_balance", "assets.deposits", {}],
  [fixedDeposits, "investor", "principal_amount", "assets.deposits", { institution_name: "Bank" }],
  [properties, "owner", "current_value", "assets.realEstate", { property_type: "commercial" }],
  [goldSilver, "owner", "current_value", "assets.goldSilver", { asset_type: "sgb" }],
  [vehicles, "owner", "current_value", "assets.vehicles", { vehicle_type: "car" }],
  [miscAssets, "owner", "current_value", "assets.misc", {}],
  [lifePolicies, "insured", "sum_assured", "insurance.life", {}],
  [healthPolicies, "insured", "sum_assured", "insurance.health", {}],
  [loanKind, "borrower", "current_outstanding", "liabilities.home", { loan_type: "home_loan" }],
  [loanKind, "borrower", "current_outstanding", "liabilities.credit", { loan_type: "credit_card" }],
  [loanKind, "borrower", "current_outstanding", "liabilities.other", { loan_type: "gold_loan" }],
  [loanKind, "borrower", "current_outstanding", "liabilities.other", {}],
] as const;

/** Fills the vault, and notes down by itself whose each record is and what it is worth. */
function fill(db: Connection, chance: () => number): Counted[] {
  const records: Counted[] = [];
  const below = (limit: number) => Math.floor(chance() * limit);
  const oneOf = <Item>(...items: Item[]) => items[below(items.length)] as Item;
  const some = (add: () => void) => Array.from({ length: below(4) }, add);
  const members = Array.from({ length: 1 + below(5) }, (_, at) =>
    createProfile({ name: `Member ${at}` }),
  );
  const paise = () => oneOf(0, below(1e4), below(1e9), below(1e11));
  let number = 0;
  const name = () => `Record ${++number}`;

  function count(owner: number | null | undefined, place: string, inPaise: number) {
    records.push({ owner: String(owner ?? NOBODY), place, amount: BigInt(inPaise) * 100_000n });
  }

  /** In no order; those of another role before and behind them own nothing. */
  function people(role: EntityRole): [owner: number | undefined, links: EntityLink[]] {
    const chosen = members.filter(() => chance() < 0.4);
    if (role === "insured" && chosen.length === 0) chosen.push(oneOf(...members));
    if (chance() < 0.5) chosen.reverse();
    const links = chosen.map((profile_id, at) => ({ profile_id, role, display_order: at + 1 }));
    const nominee = { profile_id: oneOf(...members), role: "nominee", display_order: 0 } as const;
    return [chosen[0], [nominee, ...links.reverse()]];
  }

  function add(kind: { key: string }, fields: object, ...links: object[][]): number {
    const requests: object = recordRequests(kind as typeof savingsAccounts);
    const create = requests[`create${capitalized(kind.key)}` as never] as (
      ...record: object[]
    ) => RecordResult<Record<string, { id: number }>>;
    return stored(create({ display_name: name(), ...fields }, ...links))[kind.key]!.id;
  }

  const owners = new Map<object, Map<number, number | undefined>>(
    KINDS.map(([kind]) => [kind, new Map()]),
  );
  for (const [kind, role, column, place, more] of KINDS)
    some(() => {
      const [owner, links] = people(role);
      const amount = paise();
      // Only loans and policies end.
      const end = /^[il]/.test(place) && oneOf("2025-06-14", "2025-06-15", "2031-01-01", null);
      const ends = end && { loan_end_date: end, policy_end_date: end };
      const id = add(kind, { ...more, ...ends, [column]: amount / 100 }, links, [], []);
      owners.get(kind)?.set(id, owner);
      count(owner, place, end === "2025-06-14" ? 0 : amount);
    });

  // These belong to whom something else belongs to.
  const banks = [...(owners.get(savingsAccounts) ?? [])];
  for (const [savings_account_id, owner] of banks) {
    const amount = paise();
    const paidIn = { monthly_installment: amount / 100, start_date: "2025-01-10" };
    const terms = { savings_account_id, ...paidIn, maturity_date: "2026-01-10" };
    add(recurringDeposits, terms, people("investor")[1]);
    count(owner, "assets.deposits", 6 * amount);
  }
  const cars = [...(owners.get(vehicles) ?? [])];
  some(() => {
    const insured = cars.filter(() => chance() < 0.7);
    const links = insured.map(([vehicle_id], display_order) => ({ vehicle_id, display_order }));
    const amount = paise();
    add(vehiclePolicies, { sum_assured: amount / 100 }, links.reverse());
    count(insured[0]?.[1], "insurance.vehicle", amount);
  });

  const retirement = (
    save: (holder: number | null, member_name: string, value: number) => object,
  ) =>
    some(() => {
      const [holder, value] = [oneOf(null, ...members), paise()];
      expect(save(holder, "A", value / 100)).toMatchObject({ success: true });
      count(holder, "assets.retirement", value);
    });
  retirement((holder, member_name, total_epf_balance) =>
    EpfAccountService.createOrUpdateAccount(
      { uan: name(), member_name, total_epf_balance },
      holder,
    ),
  );
  retirement((holder, member_name, current_value) =>
    PpfAccountService.createOrUpdateAccount(
      { account_number: name(), member_name, current_value },
      holder,
    ),
  );
  retirement((holder, member_name, value) =>
    NpsAccountService.createOrUpdateAccount(
      { pran: name(), member_name, tier1_current_value: 0, tier2_current_value: value },
      holder,
    ),
  );

  db.exec("INSERT INTO mutual_fund_amcs (id, name) VALUES (1, 'Alpha')");
  some(() => {
    const [owner, isin] = [oneOf(null, ...members), name()];
    const [units, nav] = [below(1e7), below(1e7)];
    db.prepare(
      `INSERT INTO mutual_fund_schemes (amc_id, name, isin, nav, prev_nav, created_at, updated_at)
       VALUES (1, ?, ?, ?, ?, '', '')`,
    ).run(isin, isin, nav / 1e4, oneOf(null, below(1e7) / 1e4));
    const { lastInsertRowid } = db
      .prepare(
        `INSERT INTO mutual_fund_folios (folio_number, isin, closing_units, created_at, updated_at)
         VALUES ('1', ?, ?, '', '')`,
      )
      .run(isin, units / 1e3);
    if (owner)
      db.prepare(
        "INSERT INTO mutual_fund_folio_profiles (folio_id, profile_id, source) VALUES (?, ?, 'manual')",
      ).run(lastInsertRowid, owner);
    const amount = BigInt(units) * BigInt(nav);
    records.push({ owner: String(owner ?? NOBODY), place: "assets.mutualFunds", amount });
  });
  some(() => {
    const owner = oneOf(null, ...members);
    const { lastInsertRowid: id } = db
      .prepare("INSERT INTO demat_dp_details (boid) VALUES (?)")
      .run(name());
    if (owner)
      db.prepare(
        "INSERT INTO demat_dp_profiles (demat_dp_detail_id, profile_id, source) VALUES (?, ?, 'manual')",
      ).run(id, owner);
    count(owner, "assets.stocks", 0);
    some(() => {
      const [isin, shares, price] = [name(), below(1000), below(1e6)];
      const isPriced = chance() < 0.7;
      if (isPriced)
        db.prepare(
          `INSERT INTO equity_prices (isin, close_price, prev_close_price, created_at, updated_at)
           VALUES (?, ?, ?, '', '')`,
        ).run(isin, price / 100, oneOf(null, (1 + below(1e6)) / 100));
      db.prepare(
        `INSERT INTO demat_stock_holdings (demat_dp_detail_id, isin, current_balance, isin_close_price)
         VALUES (?, ?, ?, ?)`,
      ).run(id, isin, shares, isPriced ? 1 : price / 100);
      count(owner, "assets.stocks", shares * price);
    });
  });
  return records;
}

const sumOf = (records: readonly Counted[], place: string) =>
  Number(
    records.reduce((sum, each) => (each.place.startsWith(place) ? sum + each.amount : sum), 0n),
  ) / 1e7;

/** The day's change from what the pages of funds and of stocks show for the same accounts. */
function dayChangeOnPages(selection: string[]) {
  const chosen = getDematAccountsSummary().filter(({ identifier }) =>
    selection.includes(identifier),
  );
  const funds = getPortfolioSummary(selection);
  const stocks = getStockSummary(chosen.flatMap(({ dpIds }) => dpIds));
  const pages = [
    { value: funds.unrealized.currentMarketValue, dayChange: funds.dayChange },
    { value: stocks.totalValue ?? 0, dayChange: stocks.dayChange },
  ];
  const known = pages.flatMap(({ dayChange }) => dayChange ?? []);
  const change = known.reduce((sum, { valueChange }) => DecimalMath.add(sum, valueChange), 0);
  const previous = known.reduce((sum, day) => DecimalMath.add(sum, day.previousValue), 0);
  const partial = pages.some(({ value, dayChange }) => dayChange?.partial ?? value > 0);
  const values = pages.map(({ value }) => value);
  return { values, dayChange: previous > 0 ? { change, previous, partial } : null };
}

test.each(Array.from({ length: HOUSEHOLDS }, (_, seed) => seed))(
  "household %i adds up, for each account and any selection",
  async (seed) => {
    const { database } = await openTestVault({
      clock: new ManualClock(Date.parse("2025-06-15T04:30:00Z")),
    });
    const chance = seededChance(seed);
    const records = fill(database.getDatabase(), chance);
    const owners = [...new Set(records.map(({ owner }) => owner))];
    const netWorth = (of: readonly Counted[]) => sumOf(of, "assets") - sumOf(of, "liabilities");

    const { buckets } = buildNetWorthSnapshot();
    const labels = owners.map((owner) => {
      const held = records.filter((record) => record.owner === owner);
      return [owner, formatRupeesShort(netWorth(held))];
    });
    expect(
      new Map(buckets.map(({ identifier, secondaryLabel }) => [identifier, secondaryLabel])),
    ).toEqual(new Map(labels as [string, string][]));

    for (let round = 0; round < SELECTIONS; round++) {
      const selection = owners.filter(() => round === 0 || chance() < 0.5);
      const { snapshot, buckets: listed } = buildNetWorthSnapshot(selection);
      expect(listed).toEqual(buckets);
      const chosen = records.filter(({ owner }) => selection.includes(owner));
      const { assets, liabilities, insurance } = snapshot.breakdown;
      for (const [part, places] of Object.entries({ assets, liabilities, insurance }))
        for (const [place, figure] of Object.entries(places))
          expect(Object.values(figure)[0], place).toBeCloseTo(sumOf(chosen, `${part}.${place}`), 4);
      const { totals } = snapshot;
      expect(totals.netWorth).toBeCloseTo(netWorth(chosen), 4);
      expect(totals.totalAssets).toBeCloseTo(sumOf(chosen, "assets"), 4);
      expect(totals.totalLiabilities).toBeCloseTo(sumOf(chosen, "liabilities"), 4);
      expect(totals.totalLifeCover).toBeCloseTo(sumOf(chosen, "insurance.life"), 4);

      const { values, dayChange } = dayChangeOnPages(selection);
      expect(assets.mutualFunds.marketValue).toBeCloseTo(values[0] as number, 4);
      expect(assets.stocks.marketValue).toBeCloseTo(values[1] as number, 4);
      expectDayChange(totals.marketDayChange, dayChange);
    }
  },
);

function expectDayChange(
  found: NetWorthSnapshot["totals"]["marketDayChange"],
  expected: ReturnType<typeof dayChangeOnPages>["dayChange"],
) {
  if (!expected || !found) return expect(found).toEqual(expected);
  expect(found.valueChange).toBeCloseTo(expected.change, 4);
  expect(found.percentage).toBeCloseTo((expected.change / expected.previous) * 100, 6);
  expect(found.partial).toBe(expected.partial);
}
