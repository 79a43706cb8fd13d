/** Which family account each policy belongs to, and what it covers: for whoever adds it up. */
import { isPolicyExpired } from "../../../common/dues/policies";
import { positiveAmount } from "../../../common/money";
import type { VehicleLink } from "../../../common/records/household";
import type { InsuranceBucket, PolicyEntry } from "../../../common/records/insurance";
import { now } from "../../platform/now";
import { vehicleStore } from "../assets/asset-kinds";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { healthPolicyStore, lifePolicyStore, vehiclePolicyStore } from "./policy-kinds";

export function insuranceAccounts(): InsuranceBucket[] {
  const owners = new Map(
    vehicleStore.list().map(({ vehicle, links }) => [vehicle.id, decidingMember(links, "owner")]),
  );
  const insured = ({ policy, links }: PolicyEntry) => ({
    id: policy.id,
    profileId: decidingMember(links, "insured"),
  });
  const vehicles = vehiclePolicyStore.list().map(({ policy, vehicleLinks }) => ({
    id: policy.id,
    profileId: ownerOfFirst(vehicleLinks, owners),
  }));
  return accountBuckets(
    [
      { ids: "lifePolicyIds", count: "lifeCount", records: lifePolicyStore.list().map(insured) },
      {
        ids: "healthPolicyIds",
        count: "healthCount",
        records: healthPolicyStore.list().map(insured),
      },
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

export interface PolicyCover {
  id: number;
  kind: "life" | "health" | "vehicle";
  /** Rupees, more than none. */
  cover: number;
}

/** Expired policies and those without an amount are left out. */
export function policyCovers(): PolicyCover[] {
  const moment = now();
  const stores = { life: lifePolicyStore, health: healthPolicyStore, vehicle: vehiclePolicyStore };
  return Object.entries(stores).flatMap(([kind, store]) =>
    store.list().flatMap(({ policy }) => {
      const cover = positiveAmount(policy.sum_assured);
      return cover !== null && !isPolicyExpired(policy, moment)
        ? { id: policy.id, kind: kind as PolicyCover["kind"], cover }
        : [];
    }),
  );
}
