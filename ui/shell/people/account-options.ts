/** How the family accounts of each product read in the filter: whose they are and what they hold. */
import { byMember, type Identified, identifierOf } from "../../../common/family-accounts";
import type { PropertyBucket } from "../../../common/records/assets";
import type { DepositsBucket } from "../../../common/records/deposits";
import type { FundBucket } from "../../../common/records/funds";
import type { AccountSummaryBucket } from "../../../common/records/household";
import type { InsuranceBucket } from "../../../common/records/insurance";
import type { LoanBucket } from "../../../common/records/loans";
import type { RetirementBucket } from "../../../common/records/retirement";
import type { DematBucket } from "../../../common/records/stocks";
import { byExactLetters, counted } from "../../../common/text";

export interface FamilyAccountOption extends AccountSummaryBucket, Identified {
  /** What the account holds: "1 bank account · 2 FDs". */
  secondaryLabel: string;
}

interface ProductBuckets {
  mutualFunds: FundBucket;
  demat: DematBucket;
  deposits: DepositsBucket;
  /** EPF, PPF or NPS alone. */
  retirement: RetirementBucket;
  realEstate: PropertyBucket;
  loans: LoanBucket;
  insurance: InsuranceBucket;
}

const SECONDARY_LABELS: {
  [Product in keyof ProductBuckets]: (bucket: ProductBuckets[Product]) => string;
} = {
  mutualFunds: ({ folioIds }) => counted(folioIds.length, "folio"),
  demat: (bucket) =>
    joined([
      counted(bucket.dematAccountCount, "demat account"),
      counted(bucket.uniqueHoldingsCount, "holding"),
    ]),
  deposits: ({ savingsCount, fdCount, rdCount }) =>
    joined([
      savingsCount > 0 && counted(savingsCount, "bank account"),
      fdCount > 0 && counted(fdCount, "FD"),
      rdCount > 0 && counted(rdCount, "RD"),
    ]) || NO_ACCOUNTS,
  retirement: ({ accountCount }) => counted(accountCount, "account"),
  realEstate: ({ propertyCount }) => counted(propertyCount, "property", "properties"),
  loans: ({ loanCount }) => counted(loanCount, "loan"),
  insurance: ({ lifeCount, healthCount, vehicleCount }) =>
    joined([
      lifeCount > 0 && `${lifeCount} Life`,
      healthCount > 0 && `${healthCount} Health`,
      vehicleCount > 0 && `${vehicleCount} Vehicle`,
    ]),
};

const NO_ACCOUNTS = "0 accounts";

function joined(parts: (string | false)[]): string {
  return parts.filter(Boolean).join(" · ");
}

/** One product's summary as the entries of its page's filter, in the same order. */
export function familyAccountOptions<Product extends keyof ProductBuckets>(
  product: Product,
  buckets: readonly ProductBuckets[Product][],
): FamilyAccountOption[] {
  return buckets.map((bucket) => ({
    ...accountOption(bucket, SECONDARY_LABELS[product](bucket)),
    ...(product === "mutualFunds" && identifierOf(bucket)),
  }));
}

export function accountOption(
  { identifier, type, name, metadata }: AccountSummaryBucket,
  secondaryLabel: string,
): FamilyAccountOption {
  return { identifier, type, name, metadata, secondaryLabel };
}

/** How many records of a kind an account holds: "2 EPF". */
export type Counted = [word: string, count: number, account: AccountSummaryBucket];

/** The family accounts over EPF, PPF and NPS together. */
export function mergeRetirementBucketsForOverview(
  epf: readonly RetirementBucket[],
  ppf: readonly RetirementBucket[],
  nps: readonly RetirementBucket[],
): FamilyAccountOption[] {
  const of = (word: string, buckets: readonly RetirementBucket[]) =>
    buckets.map((bucket): Counted => [word, bucket.accountCount, bucket]);
  return mergeBucketsForOverview([...of("EPF", epf), ...of("PPF", ppf), ...of("NPS", nps)]);
}

/** One entry for each account that holds anything: members by name, then what belongs to nobody. */
export function mergeBucketsForOverview(holdings: readonly Counted[]): FamilyAccountOption[] {
  const options = new Map<string, FamilyAccountOption>();
  for (const [word, number, bucket] of holdings) {
    const option = options.get(bucket.identifier) ?? accountOption(bucket, "");
    options.set(bucket.identifier, option);
    option.secondaryLabel = joined([option.secondaryLabel, number > 0 && `${number} ${word}`]);
  }
  return [...options.values()]
    .filter(({ secondaryLabel }) => secondaryLabel)
    .sort(byMember(byExactLetters));
}
