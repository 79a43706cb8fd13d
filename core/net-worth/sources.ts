/**
 * Everything that the household owns and owes, and what it is insured for. Each product hands over its
 * records once, with their values and whose they are.
 */
import type { ChangingValue } from "../../common/day-change";
import { type Identified, identifierOf } from "../../common/family-accounts";
import type { AccountSummaryBucket } from "../../common/records/household";
import type { LoanType } from "../../common/records/loans";
import type { NetWorthSnapshot } from "../../common/records/net-worth";
import { fundWorth } from "../funds/portfolio/portfolio";
import { dematWorth } from "../portals/demat/portfolio";
import {
  goldSilverWorth,
  miscAssetWorth,
  propertyWorth,
  vehicleWorth,
} from "../records/assets/asset-accounts";
import { depositWorth } from "../records/deposits/deposit-accounts";
import { policyCovers } from "../records/insurance/policy-accounts";
import { owedLoans } from "../records/loans/loan-accounts";
import { retirementWorth } from "../records/retirement/retirement-worth";

type Breakdown = Pick<NetWorthSnapshot["breakdown"], "assets" | "liabilities" | "insurance">;

/** "assets.stocks": where an amount stands in the snapshot. */
export type AmountName = {
  [Part in keyof Breakdown]: `${Part}.${keyof Breakdown[Part] & string}`;
}[keyof Breakdown];

/** What one record adds, in rupees. The day's change comes only with what has a price. */
export interface Amount extends Partial<ChangingValue> {
  name: AmountName;
  value: number;
}

/** What a family account has of one product. */
export interface Share {
  account: AccountSummaryBucket & Identified;
  amounts: Amount[];
}

export interface Sources {
  /** In the order of the products. */
  shares: Share[];
  /** When prices last came in, of funds or of stocks. */
  lastUpdated: string | null;
}

export function readSources(): Sources {
  const funds = fundWorth();
  const demat = dematWorth();
  const { epf, ppf, nps } = retirementWorth();
  const deposits = depositWorth();
  const property = propertyWorth();
  const goldSilver = goldSilverWorth();
  const vehicles = vehicleWorth();
  const misc = miscAssetWorth();
  const covers = policyCovers();
  const loans = owedLoans();
  const identified = funds.accounts.map((account) => ({ ...account, ...identifierOf(account) }));
  const shares = [
    sharesOf(identified, { folioIds: named("assets.mutualFunds", funds.values) }),
    sharesOf(demat.accounts, { dpIds: named("assets.stocks", demat.values) }),
    ...[epf, ppf, nps].map(({ accounts, values }) =>
      sharesOf(accounts, { accountIds: named("assets.retirement", values) }),
    ),
    sharesOf(deposits.accounts, {
      savingsAccountIds: named("assets.deposits", deposits.savings),
      fdIds: named("assets.deposits", deposits.fixed),
      rdIds: named("assets.deposits", deposits.recurring),
    }),
    sharesOf(property.accounts, { propertyIds: named("assets.realEstate", property.values) }),
    sharesOf(goldSilver.accounts, { assetIds: named("assets.goldSilver", goldSilver.values) }),
    sharesOf(vehicles.accounts, { vehicleIds: named("assets.vehicles", vehicles.values) }),
    sharesOf(misc.accounts, { assetIds: named("assets.misc", misc.values) }),
    sharesOf(covers.accounts, {
      lifePolicyIds: named("insurance.life", covers.life),
      healthPolicyIds: named("insurance.health", covers.health),
      vehiclePolicyIds: named("insurance.vehicle", covers.vehicle),
    }),
    sharesOf(loans.accounts, {
      loanIds: new Map(
        loans.owed.map(({ id, type, outstanding }) => [
          id,
          { name: LOAN_NAMES[type], value: outstanding },
        ]),
      ),
    }),
  ];
  const updates = [funds.pricesUpdatedAt, demat.pricesUpdatedAt].filter((time) => time !== null);
  return { shares: shares.flat(), lastUpdated: updates.sort().at(-1) ?? null };
}

const LOAN_NAMES: Record<LoanType, AmountName> = {
  home_loan: "liabilities.home",
  personal_loan: "liabilities.personal",
  vehicle_loan: "liabilities.vehicle",
  credit_card: "liabilities.credit",
  other: "liabilities.other",
};

/** By the record's id. */
type Amounts = ReadonlyMap<number, Amount>;

function named(name: AmountName, values: ReadonlyMap<number, number | ChangingValue>): Amounts {
  return new Map(
    [...values].map(([id, value]) => [
      id,
      typeof value === "number" ? { name, value } : { name, ...value },
    ]),
  );
}

/** The lists of records in a product's family accounts: "folioIds". */
type Lists<Account> = {
  [Name in keyof Account as Account[Name] extends number[] ? Name : never]: Amounts;
};

function sharesOf<Account extends Share["account"]>(
  accounts: readonly Account[],
  lists: Lists<Account>,
): Share[] {
  const amountsOf = (account: Account) =>
    Object.entries<Amounts>(lists).flatMap(([list, amounts]) =>
      (account[list as keyof Account] as number[]).flatMap((id) => amounts.get(id) ?? []),
    );
  return accounts.map((account) => ({ account, amounts: amountsOf(account) }));
}
