/** Add, edit and show a policy: one dialog for each kind. */
import { useNavigate } from "react-router";
import type { VehicleEntry } from "../../../common/records/assets";
import type {
  InsurancePolicy,
  PolicyEntry,
  VehiclePolicy,
  VehiclePolicyEntry,
} from "../../../common/records/insurance";
import { InsuranceDetailText } from "../../shell/records/details";
import { RecordDialog } from "../../shell/records/record-dialog";
import type { RecordForm } from "../../shell/records/record-form";
import type { DialogProps, OtherList } from "../../shell/records/record-page";
import { linkedMembers, linksTo } from "../../shell/records/values";
import {
  vehicleChoices,
  vehicleIdsFromLinks,
  vehicleLinksFromIds,
} from "../vehicles/vehicle-links";
import {
  healthInsurancePolicyService,
  lifeInsurancePolicyService,
  vehicleInsurancePolicyService,
} from "./insurance-services";
import { EMPTY_POLICY, policyFields, policyWords, storedFrequency } from "./policy-form";
import { formatVehiclePolicyType, VEHICLE_POLICY_TYPE_OPTIONS } from "./vehicle-policy-types";

/**
 * showsNextDueDate is left out here, so policyFields leaves the due date's `show` undefined and
 * the life form computes no next date for reading. The health and vehicle forms both set it.
 */
const life = policyFields({
  coverLabel: "Sum assured",
  examples: {
    name: "HDFC life insurance",
    insurer: "LIC, HDFC Life",
    number: "1234567890",
    cover: "50,00,000",
    premium: "18,500",
  },
});

/**
 * The draft keeps two separate lists of member ids, "insured" and "nominees". They become links
 * only on saving, through lifeLinks, and turn back into lists in `read`.
 */
const lifeForm: RecordForm<InsurancePolicy, "insured" | "nominees", PolicyEntry> = {
  ...policyWords("life"),
  start: { ...EMPTY_POLICY, insured: [], nominees: [] },
  fields: [
    life.name,
    life.company,
    life.term,
    life.cover,
    life.premium,
    [
      {
        kind: "members",
        picked: "insured",
        label: "Insured members",
        section: "People",
        placeholder: "Select insured members",
        required: "Select at least one insured person.",
      },
      {
        kind: "members",
        picked: "nominees",
        label: "Nominees",
        placeholder: "Select nominees",
        markPrimary: false,
      },
    ],
  ],
  notesPlaceholder: "Agent contact, riders, renewal reminders, claim steps…",
  load: lifeInsurancePolicyService.getPolicy,
  // The picked name is "nominees" but the role on a link is "nominee". The roles read here have to
  // be the ones lifeLinks writes, or people who were saved would be missing when the policy is
  // opened again.
  read: ({ policy, links }) => [
    policy,
    {
      premium_frequency: storedFrequency(policy),
      insured: linkedMembers(links, "insured"),
      nominees: linkedMembers(links, "nominee"),
    },
  ],
  // The second argument is the draft's picked part, from which lifeLinks takes both lists. Policy
  // and links go to the service in one call.
  create: (policy, people) => lifeInsurancePolicyService.createPolicy(policy, lifeLinks(people)),
  // An update sends the full set of links built from the draft, not just those that changed.
  update: (id, policy, people) =>
    lifeInsurancePolicyService.updatePolicy(id, policy, lifeLinks(people)),
};

/** One count for both, so that the insured come first. */
function lifeLinks(people: { insured: readonly number[]; nominees: readonly number[] }) {
  // The index runs over the joined array, and display_order comes after the spread so that it
  // replaces any number a link already has. With one link for each id, insured [4, 7] and nominees
  // [9] get the orders 0, 1 and 2. Numbering each list by itself would give 4 and 9 the same
  // place.
  return [...linksTo(people.insured, "insured"), ...linksTo(people.nominees, "nominee")].map(
    (link, display_order) => ({ ...link, display_order }),
  );
}

export const AddLifeInsurancePolicyModal = (props: DialogProps) => (
  <RecordDialog form={lifeForm} {...props} />
);

const health = policyFields({
  coverLabel: "Sum insured",
  examples: {
    name: "Family floater — Star Health",
    insurer: "Star Health, HDFC ERGO, Niva Bupa",
    number: "SH-2024-884521",
    cover: "10,00,000",
    premium: "28,500",
  },
  showsNextDueDate: true,
});

/**
 * With one list of people there is no shared numbering to do, so the links come straight from
 * linksTo, without a helper like lifeLinks.
 */
const healthForm: RecordForm<InsurancePolicy, "covered", PolicyEntry> = {
  ...policyWords("health"),
  start: { ...EMPTY_POLICY, covered: [] },
  fields: [
    health.name,
    health.company,
    health.term,
    health.cover,
    health.premium,
    {
      kind: "members",
      picked: "covered",
      label: "Covered members",
      section: "People covered",
      placeholder: "Select covered members",
      required: "Select at least one covered person.",
    },
  ],
  notesPlaceholder: "TPA helpline, cashless hospital list, copay, waiting periods…",
  load: healthInsurancePolicyService.getPolicy,
  // Covered members are stored under the role "insured", though the draft calls them "covered".
  // This line and both writes below must keep to the same role.
  read: ({ policy, links }) => [
    policy,
    { premium_frequency: storedFrequency(policy), covered: linkedMembers(links, "insured") },
  ],
  create: (policy, { covered }) =>
    healthInsurancePolicyService.createPolicy(policy, linksTo(covered, "insured")),
  update: (id, policy, { covered }) =>
    healthInsurancePolicyService.updatePolicy(id, policy, linksTo(covered, "insured")),
};

export const AddHealthInsurancePolicyModal = (props: DialogProps) => (
  <RecordDialog form={healthForm} {...props} />
);

const vehicle = policyFields({
  coverLabel: "IDV",
  examples: {
    name: "Hyundai Creta comprehensive policy",
    insurer: "ICICI Lombard, HDFC ERGO, Bajaj Allianz",
    number: "MV-2024-552901",
    cover: "8,50,000",
    premium: "18,200",
  },
  showsNextDueDate: true,
});

/**
 * A function, unlike the other two forms, because the vehicle choices come from the page's list
 * and the "Add vehicle" action needs a callback from the component.
 */
function vehicleForm(
  vehicles: OtherList<VehicleEntry>,
  onAddVehicle: () => void,
): RecordForm<VehiclePolicy, "vehicles", VehiclePolicyEntry> {
  return {
    ...policyWords("vehicle"),
    start: { ...EMPTY_POLICY, policy_type: "", vehicles: [] },
    fields: [
      [
        vehicle.name,
        {
          kind: "choice",
          column: "policy_type",
          label: "Policy type",
          choices: VEHICLE_POLICY_TYPE_OPTIONS,
          // Reading goes through the formatter and not the choice's label: an empty type shows as
          // "—" where the picker says "Not specified", and a word outside the options is shown as
          // it was stored.
          show: ({ policy_type }) => (
            <InsuranceDetailText>{formatVehiclePolicyType(policy_type)}</InsuranceDetailText>
          ),
        },
      ],
      vehicle.company,
      vehicle.term,
      {
        kind: "records",
        picked: "vehicles",
        label: "Vehicles covered",
        section: "Vehicles",
        placeholder: "Select at least one vehicle",
        hint: "The first vehicle selected is primary for family account filtering.",
        markPrimary: true,
        ...vehicleChoices(vehicles),
        createAction: { label: "Add vehicle", onClick: onAddVehicle },
      },
      vehicle.cover,
      vehicle.premium,
    ],
    notesPlaceholder: "Mechanic contact details or anything important to remember goes here…",
    // The vehicles field has no `required` text of its own, unlike the member fields of the other
    // forms, so the rule of at least one vehicle is kept here. Undefined means there is nothing to
    // object to.
    check: (draft) =>
      draft.vehicles.length === 0 ? "Please select at least one vehicle." : undefined,
    load: vehicleInsurancePolicyService.getPolicy,
    // A missing type becomes "", which is the value of the "Not specified" option, so the picker
    // has an entry to match. The vehicles come from vehicleLinks, a list of their own beside the
    // policy.
    read: ({ policy, vehicleLinks }) => [
      policy,
      {
        premium_frequency: storedFrequency(policy),
        policy_type: policy.policy_type ?? "",
        vehicles: vehicleIdsFromLinks(vehicleLinks),
      },
    ],
    // The ids are passed in the order they stand in the draft. That order matters, since the
    // field's hint promises that the first vehicle is the primary one.
    create: (policy, draft) =>
      vehicleInsurancePolicyService.createPolicy(policy, vehicleLinksFromIds(draft.vehicles)),
    update: (id, policy, draft) =>
      vehicleInsurancePolicyService.updatePolicy(id, policy, vehicleLinksFromIds(draft.vehicles)),
  };
}

/**
 * `vehicles` is taken out of the props because only the form needs it; the rest goes on to the
 * dialog unchanged.
 */
export function AddVehicleInsurancePolicyModal({
  vehicles,
  ...props
}: DialogProps & { vehicles: OtherList<VehicleEntry> }) {
  // A hook can only be called while a component renders, so navigation is fetched here and handed
  // to vehicleForm as a plain callback.
  const navigate = useNavigate();
  // The form is built anew on each render, so its choices follow the vehicles list as it is passed
  // in.
  const form = vehicleForm(vehicles, () => navigate("/assets/other/vehicles"));
  return <RecordDialog form={form} {...props} />;
}
