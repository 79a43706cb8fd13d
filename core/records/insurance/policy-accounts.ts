/** Which family account each policy belongs to, and what it covers: for whoever adds it up. */
import { isPolicyExpired } from "../../../common/dues/policies";
import { positiveAmount } from "../../../common/money";
import type { VehicleLink } from "../../../common/records/household";
import type {
  InsuranceBucket,
  InsurancePolicy,
  PolicyEntry,
  VehiclePolicyEntry,
} from "../../../common/records/insurance";
import { now } from "../../platform/now";
import { vehicleStore } from "../assets/asset-kinds";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { healthPolicyStore, lifePolicyStore, vehiclePolicyStore } from "./policy-kinds";

interface Policies {
  life: PolicyEntry[];
  health: PolicyEntry[];
  vehicle: VehiclePolicyEntry[];
}

const listPolicies = (): Policies => ({
  life: lifePolicyStore.list(),
  health: healthPolicyStore.list(),
  vehicle: vehiclePolicyStore.list(),
});

export const insuranceAccounts = () => accountsOf(listPolicies());

function accountsOf({ life, health, vehicle }: Policies): InsuranceBucket[] {
  const owners = new Map(
    vehicleStore.list().map(({ vehicle, links }) => [vehicle.id, decidingMember(links, "owner")]),
  );
  const insured = ({ policy, links }: PolicyEntry) => ({
    id: policy.id,
    profileId: decidingMember(links, "insured"),
  });
  const vehicles = vehicle.map(({ policy, vehicleLinks }) => ({
    id: policy.id,
    profileId: ownerOfFirst(vehicleLinks, owners),
  }));
  return accountBuckets(
    [
      { ids: "lifePolicyIds", count: "lifeCount", records: life.map(insured) },
      { ids: "healthPolicyIds", count: "healthCount", records: health.map(insured) },
      { ids: "vehiclePolicyIds", count: "vehicleCount", records: vehicles },
    ],
    { names: "letters" },
  );
}

/** Only the first vehicle counts, even when nobody owns it. */
function ownerOfFirst(
  links: readonly VehicleLink[],
  owners: ReadonlyMap<number, number | undefined>,
): number | undefined {
  const [first] = links.toSorted((a, b) => a.display_order - b.display_order);
  return first && owners.get(first.vehicle_id);
}

/** For whoever adds up what the family is insured for. */
export interface PolicyCovers extends Record<keyof Policies, Map<number, number>> {
  /** Whose the policies are. */
  accounts: InsuranceBucket[];
}

/** Rupees, by the policy's id: nothing once it has expired. */
export function policyCovers(): PolicyCovers {
  const policies = listPolicies();
  const moment = now();
  const covers = (entries: readonly { policy: InsurancePolicy }[]) =>
    new Map(
      entries.map(({ policy }) => [
        policy.id,
        isPolicyExpired(policy, moment) ? 0 : (positiveAmount(policy.sum_assured) ?? 0),
      ]),
    );
  return {
    accounts: accountsOf(policies),
    life: covers(policies.life),
    health: covers(policies.health),
    vehicle: covers(policies.vehicle),
  };
}
