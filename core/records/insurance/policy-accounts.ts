/** Which family account each policy belongs to. */
import type { InsuranceBucket } from "../../../common/records/insurance";
import { accountBuckets } from "../family/account-buckets";
import { readHoldings } from "../holdings";

export function insuranceAccounts(): InsuranceBucket[] {
  const held = readHoldings();
  return accountBuckets(
    [
      { ids: "lifePolicyIds", count: "lifeCount", records: held("life_insurance_policies") },
      { ids: "healthPolicyIds", count: "healthCount", records: held("health_insurance_policies") },
      {
        ids: "vehiclePolicyIds",
        count: "vehicleCount",
        records: held("vehicle_insurance_policies"),
      },
    ],
    { names: "letters" },
  );
}
