/** The page of insurance policies, as a table. */
import type { VehicleEntry } from "../../../common/records/assets";
import type {
  InsuranceBucket,
  PolicyEntry,
  VehiclePolicyEntry,
} from "../../../common/records/insurance";
import { familyAccountOptions } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { EmptyOffer, ListSource, RecordPage } from "../../shell/records/record-page";
import { vehicleSource } from "../vehicles/vehicle-links";
import {
  healthInsurancePolicyService,
  insuranceSummaryService,
  lifeInsurancePolicyService,
  vehicleInsurancePolicyService,
} from "./insurance-services";
import {
  HealthInsurancePolicyCard,
  LifeInsurancePolicyCard,
  VehicleInsurancePolicyCard,
} from "./policy-cards";
import {
  AddHealthInsurancePolicyModal,
  AddLifeInsurancePolicyModal,
  AddVehicleInsurancePolicyModal,
} from "./policy-dialogs";
import { policyEvent } from "./policy-form";
import { InsuranceSummaryTiles } from "./summary-tiles";

/**
 * The keys do more than name the lists: they are also the ids of the chips, the keys of EMPTY and,
 * through listOf, the beginning of names such as "life_insurance_policies". The cards import these
 * rows as types only, so the two modules do not depend on each other at run time.
 */
export interface InsuranceRows {
  life: PolicyEntry;
  health: PolicyEntry;
  vehicle: VehiclePolicyEntry;
}

/**
 * Records that the page needs but does not list: vehicles give a policy's card the names of what
 * it covers, and its dialog gets them too.
 */
export interface Named {
  vehicles: VehicleEntry;
}

/**
 * Serves twice: as it is for the chip of life, and under another headline for "all", where the
 * button therefore adds a life policy.
 */
const NO_LIFE: EmptyOffer<InsuranceRows> = {
  headline: "No life insurance policies yet",
  description: "Add your term or traditional plans to track cover and premium due dates.",
  button: "Add life insurance",
  adds: "life",
};

/**
 * Looked up by the id of the chip. An id without an entry gives undefined, the same answer as when
 * there are policies, so a new chip needs its own offer here.
 */
const EMPTY: Record<string, EmptyOffer<InsuranceRows>> = {
  all: { ...NO_LIFE, headline: "No insurance policies yet" },
  life: NO_LIFE,
  health: {
    headline: "No health insurance policies yet",
    description: "Add family floater or individual health plans to track cover and renewal dates.",
    button: "Add health insurance",
    adds: "health",
  },
  vehicle: {
    headline: "No vehicle insurance policies yet",
    description: "Add comprehensive or third-party motor policies to track IDV and renewal dates.",
    button: "Add vehicle insurance",
    adds: "vehicle",
  },
};

const page: RecordPage<InsuranceRows, InsuranceBucket, Named> = {
  title: "Insurance",
  subtitle: "Life, health and vehicle policies for your family.",
  outside: "Insurance is available in the desktop app.",
  failure: "Something went wrong loading insurance.",
  accounts: insuranceSummaryService.getAccountsSummary,
  accountOptions: (accounts) => familyAccountOptions("insurance", accounts),
  lists: {
    life: {
      ...listOf("life", lifeInsurancePolicyService),
      record: ({ policy }) => policy,
      idsOf: ({ lifePolicyIds }) => lifePolicyIds,
      Card: LifeInsurancePolicyCard,
      dialog: (props) => <AddLifeInsurancePolicyModal {...props} />,
    },
    health: {
      ...listOf("health", healthInsurancePolicyService),
      record: ({ policy }) => policy,
      idsOf: ({ healthPolicyIds }) => healthPolicyIds,
      Card: HealthInsurancePolicyCard,
      dialog: (props) => <AddHealthInsurancePolicyModal {...props} />,
    },
    vehicle: {
      ...listOf("vehicle", vehicleInsurancePolicyService),
      record: ({ policy }) => policy,
      idsOf: ({ vehiclePolicyIds }) => vehiclePolicyIds,
      Card: VehicleInsurancePolicyCard,
      // Only this dialog needs the third argument, the records from `others`; the second one goes
      // unused.
      dialog: (props, _, { vehicles }) => (
        <AddVehicleInsurancePolicyModal {...props} vehicles={vehicles} />
      ),
    },
  },
  others: { vehicles: vehicleSource },
  add: [
    { label: "Life insurance", icon: "shield", list: "life" },
    { label: "Health insurance", icon: "heart-plus", list: "health" },
    { label: "Vehicle insurance", icon: "car", list: "vehicle" },
  ],
  chipsLabel: "Insurance category",
  chips: [
    { id: "all", label: "All", covers: () => true },
    chip("life", "Life"),
    chip("health", "Health"),
    chip("vehicle", "Vehicle"),
  ],
  emptyState: (chip, isAnythingThere) => (isAnythingThere ? undefined : EMPTY[chip]),
  filtered: {
    headline: "No policies match your filter",
    noAccount: "Please select at least one family account to view insurance policies.",
  },
  deleting: { called: "policy" },
  events: { viewed: "insurance_page_viewed", record: ({ list }) => policyEvent(list) },
  Summary: InsuranceSummaryTiles,
};

/**
 * Gathers what the three lists have alike; "health" gives "Unable to load health policies." and
 * "health_insurance_policies", whose literal type is kept by `as const`. It has to remain a
 * function declaration, like chip below: page calls both while the module loads, before a const
 * down here would have its value.
 */
function listOf<Kind extends keyof InsuranceRows>(
  kind: Kind,
  service: Pick<typeof lifeInsurancePolicyService, "deletePolicy"> & {
    /**
     * Typed only as something a list can load, because vehicle policies come as entries of another
     * type than life and health. Deleting is typed after the life service for all three.
     */
    listPolicies: ListSource["load"];
  },
) {
  return {
    load: service.listPolicies,
    entries: "policies",
    unloaded: `Unable to load ${kind} policies.`,
    documentsOf: `${kind}_insurance_policies` as const,
    remove: service.deletePolicy,
  };
}

/**
 * The label is also the start of the group's heading: "Life" gives "Life insurance".
 */
function chip(id: keyof InsuranceRows, label: string) {
  return {
    id,
    label,
    group: `${label} insurance`,
    // A row belongs to the chip of the list that it came from; the policy itself is not looked at.
    // So each policy has one chip besides "All".
    covers: ({ list }: { list: keyof InsuranceRows }) => list === id,
  };
}

export const InsurancePage = () => <RecordListPage page={page} />;
