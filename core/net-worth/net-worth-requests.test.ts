import { beforeEach, describe, expect, it } from "vitest";
import type { EntityRole } from "../../common/records/household";
import type { NetWorthRequests } from "../../common/records/net-worth";
import { RequestRegistry } from "../app/requests";
import { ManualClock } from "../platform/clock";

import {
  fixedDeposits,
  recurringDeposits,
  savingsAccounts,
} from "../records/deposits/deposit-kinds";
import { createProfile } from "../records/family/household-people";

import { recordRequests } from "../records/record-service";
import { EpfAccountService } from "../records/retirement/epf-accounts";
import { NpsAccountService, PpfAccountService } from "../records/retirement/hand-kept-accounts";
import { stored } from "../records/test-answers";
import { openTestVault } from "../store/test-vault";
import { netWorth } from "./net-worth-requests";

const requests = new RequestRegistry({
  checkWriteAllowed: () => true,
  blockingGate: () => undefined,
});
requests.add(netWorth.requests);
const ask = (...accounts: string[][]) =>
  requests.answer("netWorth.getSnapshot", accounts, null) as Promise<
    ReturnType<NetWorthRequests["getSnapshot"]>
  >;
const read = async (...accounts: string[][]) => stored(await ask(...accounts)).data;

const of = (role: EntityRole, ...members: string[]) =>
  members.map((member, display_order) => ({ profile_id: Number(member), role, display_order }));

let ravi: string;
let asha: string;

beforeEach(async () => {
  await openTestVault({ clock: new ManualClock(Date.parse("2025-06-15T04:30:00Z")) });
  ravi = String(createProfile({ name: "Ravi Rao" }));
  asha = String(createProfile({ name: "Asha Rao" }));
});

const labels = async () =>
  (await read()).buckets.map(({ name, secondaryLabel }) => [name, secondaryLabel]);

describe("a household", () => {
  beforeEach(() => {
    const { account } = stored(
      recordRequests(savingsAccounts).createAccount(
        { display_name: "Salary", current_balance: 250000.5 },
        of("holder", ravi, asha),
      ),
    );
    stored(
      recordRequests(fixedDeposits).createDeposit(
        {
          display_name: "Fixed",
          savings_account_id: account.id,
          principal_amount: 100000,
          investment_date: "2024-01-01",
          maturity_date: "2026-01-01",
          interest_rate: 7,
          interest_payout: "maturity",
        },
        [],
      ),
    );
    stored(
      recordRequests(recurringDeposits).createDeposit(
        {
          display_name: "Recurring",
          institution_name: "Post office",
          monthly_installment: 5000,
          start_date: "2025-01-10",
          maturity_date: "2026-01-10",
          interest_rate: 6.5,
        },
        of("investor", asha),
      ),
    );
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
  });

  it("is worth what its savings are", async () => {
    const { snapshot } = await read();
    expect(snapshot).toMatchObject({
      totals: { netWorth: 1991037.5, totalAssets: 1991037.5, totalLiabilities: 0 },
      breakdown: { assets: { retirement: { marketValue: 1600000 } } },
    });
    expect(await labels()).toEqual([
      ["Asha Rao", "₹5.30 L"],
      ["Ravi Rao", "₹14.61 L"],
    ]);
  });
});
