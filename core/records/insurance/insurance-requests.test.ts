import { beforeEach, describe, expect, it } from "vitest";
import type { EntityLink, EntityRole } from "../../../common/records/household";
import { ManualClock } from "../../platform/clock";
import { now } from "../../platform/now";
import { openTestVault } from "../../store/test-vault";
import { vehicles } from "../assets/asset-kinds";
import { createProfile } from "../family/household-people";
import { readHoldings } from "../holdings";
import { recordRequests } from "../record-service";
import { refused, stored } from "../test-answers";
import { insuranceAccounts } from "./policy-accounts";
import { healthPolicies, lifePolicies, vehiclePolicies } from "./policy-kinds";
import { insuranceNotice } from "./renewal-notice";

const life = recordRequests(lifePolicies);
const health = recordRequests(healthPolicies);
const vehicle = recordRequests(vehiclePolicies);

let ravi: number;
let asha: number;
beforeEach(async () => {
  await openTestVault({ clock: new ManualClock(Date.parse("2025-04-10T04:30:00Z")) });
  ravi = createProfile({ name: "Ravi Rao" });
  asha = createProfile({ name: "Asha Rao" });
});

const person = (role: EntityRole, profile_id: number, display_order = 0): EntityLink => ({
  profile_id,
  role,
  display_order,
});

it("needs a name and somebody who is insured, but no vehicle", () => {
  const nominee = [person("nominee", ravi)];
  const insured = [person("insured", ravi), person("nominee", asha, 1)];
  const term = { display_name: "Term plan" };
  expect(refused(() => life.createPolicy({ display_name: " " }, []))).toBe(
    "Please enter a display name.",
  );
  expect(refused(() => life.createPolicy(term, nominee))).toBe("Add at least one insured person.");
  expect(refused(() => health.createPolicy(term, []))).toBe("Add at least one covered person.");
  stored(vehicle.createPolicy(term, []));
  expect(stored(life.createPolicy(term, insured)).links).toEqual(insured);
  expect(refused(() => life.createPolicy(term, insured))).toBe(
    "A policy with this display name already exists.",
  );
  expect(refused(() => life.updatePolicy(99, { display_name: "Other" }, insured))).toBe(
    "Policy not found.",
  );
  expect(refused(() => life.deletePolicy(99))).toBe("Policy not found.");
});

describe("family accounts", () => {
  it("follow the first insured person, never a nominee", () => {
    stored(
      life.createPolicy({ display_name: "Life" }, [
        person("nominee", asha, 0),
        person("insured", ravi, 1),
      ]),
    );
    stored(
      health.createPolicy({ display_name: "Health" }, [
        person("insured", ravi, 2),
        person("insured", asha, 1),
      ]),
    );
    expect(insuranceAccounts()).toMatchObject([
      { name: "Asha Rao", lifeCount: 0, healthPolicyIds: [1], vehicleCount: 0 },
      { name: "Ravi Rao", lifePolicyIds: [1], healthCount: 0, vehicleCount: 0 },
    ]);
  });

  it("follow the first owner of the first vehicle only", () => {
    const add = (display_name: string, ...owners: EntityLink[]) =>
      stored(
        recordRequests(vehicles).createVehicle(
          { display_name, vehicle_type: "car", current_value: 1 },
          owners,
        ),
      ).vehicle.id;
    const shared = add("Shared", person("owner", ravi, 1), person("owner", asha, 0));
    const nobodys = add("Nobody's");
    for (const [display_name, ...covered] of [
      ["Both", nobodys, shared],
      ["One", shared],
      ["None"],
    ] as const)
      stored(
        vehicle.createPolicy(
          { display_name },
          covered.map((vehicle_id, display_order) => ({ vehicle_id, display_order })),
        ),
      );
    expect(insuranceAccounts()).toMatchObject([
      { name: "Asha Rao", vehiclePolicyIds: [2], vehicleCount: 1 },
      { name: "Unlinked", vehiclePolicyIds: [1, 3], vehicleCount: 2 },
    ]);
  });
});

it("tells what is covered, by kind, while it is", () => {
  const insured = [person("insured", ravi)];
  const until = (policy_end_date: string, sum_assured: number | null) => ({
    display_name: `${policy_end_date} ${sum_assured}`,
    policy_end_date,
    sum_assured,
  });
  stored(life.createPolicy(until("2025-04-10", 5000000), insured));
  stored(life.createPolicy(until("2025-04-09", 900000), insured));
  stored(health.createPolicy(until("", 0), insured));
  stored(health.createPolicy(until("", 1000000), insured));
  stored(vehicle.createPolicy(until("", 850000), []));
  const covers = (["life", "health", "vehicle"] as const).flatMap((kind) =>
    readHoldings()(`${kind}_insurance_policies`).map(({ id, worth }) => [id, worth(now())]),
  );
  expect(covers).toEqual([
    [2, { name: "insurance.life", value: 0 }],
    [1, { name: "insurance.life", value: 5000000 }],
    [1, { name: "insurance.health", value: 0 }],
    [2, { name: "insurance.health", value: 1000000 }],
    [1, { name: "insurance.vehicle", value: 850000 }],
  ]);
});

it("announces the premiums of the next thirty days", () => {
  const insured = [person("insured", ravi)];
  const due = (premium_frequency: string, premium_due_date: string) => ({
    display_name: `${premium_frequency} ${premium_due_date}`,
    premium_frequency,
    premium_due_date,
  });
  stored(life.createPolicy(due("single_premium", "2025-04-20"), insured));
  stored(health.createPolicy(due("half_yearly", "2024-08-31"), insured));
  expect(insuranceNotice()).toBeNull();
  stored(life.createPolicy(due("monthly", "2025-01-31"), insured));
  expect(insuranceNotice()).toEqual({
    title: "Insurance renewals",
    message: "1 policy with premium due within 30 days",
  });
  stored(health.createPolicy(due("yearly", "2020-05-10"), insured));
  stored(vehicle.createPolicy(due("quarterly", "2025-04-10"), []));
  expect(insuranceNotice()?.message).toBe("3 policies with premium due within 30 days");
  const ending = { ...due("annually", "2024-05-01"), policy_end_date: "2025-04-30" };
  stored(life.createPolicy(ending, insured));
  stored(health.createPolicy(ending, insured));
  stored(vehicle.createPolicy(ending, []));
  expect(insuranceNotice()?.message).toBe("5 policies with premium due within 30 days");
});
