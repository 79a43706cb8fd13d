/** What the family is insured for: lives, health and vehicles; one premium is near, one policy has ended. */
import { type HouseholdPart, membersIn } from "./fill";

/**
 * People and vehicles are looked up here by name, so both must have been filled in before this
 * part runs.
 */
export const part: HouseholdPart = {
  needs: ["members", "assets"],
  async add({ family, insurance, otherAssets }) {
    const people = membersIn(await family.listProfiles());
    const { vehicles } = await otherAssets.vehicles.assets.listVehicles();
    // Finds a vehicle by its display name and wraps its id in the one-item list that a vehicle
    // policy takes as its second argument.
    const named = (name: string) => {
      // The name must match exactly. One that matches no vehicle leaves this undefined, and the
      // next line then throws.
      const found = vehicles.find(({ vehicle }) => vehicle.display_name === name)!;
      return [{ vehicle_id: found.vehicle.id, display_order: 0 }];
    };
    const { life, health, vehicle } = insurance;

    // The monthly premium is first due on a 31st, a day that February and four other months lack,
    // so this policy exercises due dates in shorter months.
    await life.createPolicy(
      {
        display_name: "Vikram's term plan",
        insurer: "Banyan Life",
        policy_number: "20114778",
        sum_assured: 20000000,
        premium_amount: 2150,
        premium_frequency: "monthly",
        policy_start_date: "2016-01-31",
        policy_end_date: "2041-01-31",
        premium_due_date: "2016-01-31",
      },
      [...people("insured", "Vikram"), ...people("nominee", "Asha", "Meera")],
    );
    // Half-yearly from 28 September means that premiums fall in March and September.
    await life.createPolicy(
      {
        display_name: "Asha's endowment",
        insurer: "LIC",
        policy_number: "612448093",
        sum_assured: 1000000,
        premium_amount: 24600,
        premium_frequency: "half_yearly",
        policy_start_date: "2009-09-28",
        policy_end_date: "2029-09-28",
        premium_due_date: "2009-09-28",
      },
      [...people("insured", "Asha"), ...people("nominee", "Vikram")],
    );
    // A single premium is paid once, so there is neither a due date nor an end date; here the
    // premium equals the sum assured.
    await life.createPolicy(
      {
        display_name: "Pension annuity",
        insurer: "LIC",
        policy_number: "733019255",
        sum_assured: 600000,
        premium_amount: 600000,
        premium_frequency: "single_premium",
        policy_start_date: "2014-04-02",
      },
      [...people("insured", "Savitri"), ...people("nominee", "Vikram")],
    );
    // One policy with four insured people. Savitri is not among them and has her own below;
    // neither health policy names a nominee.
    await health.createPolicy(
      {
        display_name: "Family floater",
        insurer: "Tulsi Health Insurance",
        policy_number: "TH-2024-007731",
        sum_assured: 1500000,
        premium_amount: 38400,
        premium_frequency: "annually",
        policy_start_date: "2024-08-12",
        premium_due_date: "2024-08-12",
      },
      people("insured", "Vikram", "Asha", "Meera", "Kabir"),
    );
    // Quarterly from 1 July puts the later premiums on the first of October, January and April.
    await health.createPolicy(
      {
        display_name: "Savitri's senior cover",
        insurer: "Niva Bupa",
        policy_number: "30446180",
        sum_assured: 500000,
        premium_amount: 11900,
        premium_frequency: "quarterly",
        policy_start_date: "2022-07-01",
        premium_due_date: "2022-07-01",
      },
      people("insured", "Savitri"),
    );
    // The last day counts as covered: 5 November to 4 November is one full year. Both vehicle
    // policies carry an end date and no premium due date.
    await vehicle.createPolicy(
      {
        display_name: "Family car cover",
        insurer: "ICICI Lombard",
        policy_number: "3001/MI-09921478/00/000",
        policy_type: "comprehensive",
        sum_assured: 780000,
        premium_amount: 17250,
        premium_frequency: "annually",
        policy_start_date: "2024-11-05",
        policy_end_date: "2025-11-04",
      },
      named("Family car"),
    );
    // Third-party cover has no sum assured here, and the policy number is left out too, so this is
    // the sparsest of the policies.
    await vehicle.createPolicy(
      {
        display_name: "Scooter cover",
        insurer: "Bajaj Allianz",
        policy_type: "third_party",
        premium_amount: 714,
        premium_frequency: "annually",
        policy_start_date: "2024-05-20",
        policy_end_date: "2025-05-19",
      },
      named("Scooter"),
    );
  },
};
