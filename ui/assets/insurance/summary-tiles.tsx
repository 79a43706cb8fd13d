/** What the family is insured for, what that costs in a year, and how many premiums are near. */
import {
  countUpcomingRenewals,
  INSURANCE_PREMIUM_DUE_SOON_DAYS,
  sumActiveAnnualizedPremiums,
  sumActiveInsuranceCover,
} from "../../../common/dues/policies";
import { counted } from "../../../common/text";
import type { SummaryProps } from "../../shell/records/record-page";
import { SummaryTiles } from "../../shell/records/summary-tile";
import { DueCount, SumTile } from "../dues";
import type { InsuranceRows } from "./insurance-page";

export function InsuranceSummaryTiles({ shown, isLoading, moment }: SummaryProps<InsuranceRows>) {
  // A list that is not there stays undefined through `?.`, which is different from an empty list:
  // [] is truthy, so a family without life policies still gets a real sum.
  const life = shown.life?.map(({ policy }) => policy);
  const health = shown.health?.map(({ policy }) => policy);
  const vehicle = shown.vehicle?.map(({ policy }) => policy);
  // A sum without one of its lists would be a wrong one.
  const lists = life && health && vehicle && { life, health, vehicle };
  // The yearly premium needs one flat array of all policies, while the renewal count below takes
  // the three lists by name.
  const all = lists && Object.values(lists).flat();
  // Each sum waits only for what it needs. With life and health there but vehicle missing, both
  // covers are worked out, while the annual premium and the renewal count stay undefined. The same
  // `moment` goes into each calculation, so the tiles agree on what is active.
  const sums = [
    { label: "Life cover", sum: life && sumActiveInsuranceCover(life, moment) },
    { label: "Health cover", sum: health && sumActiveInsuranceCover(health, moment) },
    { label: "Total annual premium", sum: all && sumActiveAnnualizedPremiums(all, moment) },
  ];
  return (
    <SummaryTiles>
      {sums.map(({ label, sum }) => (
        <SumTile
          key={label}
          label={label}
          total={sum?.total}
          from={sum && counted(sum.policyCount, "policy", "policies")}
          isLoading={isLoading}
        />
      ))}
      <DueCount
        label="Upcoming renewals"
        count={lists && countUpcomingRenewals(lists, moment)}
        caption={`Premium due within ${INSURANCE_PREMIUM_DUE_SOON_DAYS} days`}
        isLoading={isLoading}
      />
    </SummaryTiles>
  );
}
