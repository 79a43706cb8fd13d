/** Adds, edits and shows a vehicle. */
import {
  VEHICLE_TYPES,
  type VehicleAsset,
  type VehicleEntry,
} from "../../../common/records/assets";
import { RecordDialog } from "../../shell/records/record-dialog";
import type { RecordForm } from "../../shell/records/record-form";
import type { DialogProps } from "../../shell/records/record-page";
import { linkedMembers, linksTo } from "../../shell/records/values";
import { ASSET_BUTTONS, assetFields, missingValue } from "../asset-fields";
import { vehicleAssetService } from "./vehicle-service";
import { getVehicleTypeConfig, VEHICLE_TYPE_CONFIG, vehicleTexts } from "./vehicle-types";

/**
 * The registration field below and the shared fields both draw on this; an unknown type gets the
 * examples of a car.
 */
const examplesOf = ({ vehicle_type }: { vehicle_type: string }) =>
  getVehicleTypeConfig(vehicle_type).examples;
const fields = assetFields(examplesOf);

/**
 * Describes the dialog as data for RecordDialog. Unlike a property, a vehicle has its current
 * value marked as required, and missingValue is handed over as the check.
 */
const form: RecordForm<VehicleAsset, "owners", VehicleEntry> = {
  called: "vehicle",
  saves: ASSET_BUTTONS,
  // Follows the type in the draft: "two_wheeler" gives "Add two wheeler" and "Two wheeler added."
  texts: ({ vehicle_type }) => vehicleTexts(vehicle_type),
  start: {
    vehicle_type: "car",
    registration_number: "",
    current_value: "",
    purchase_value: "",
    purchase_date: "",
    owners: [],
  },
  type: {
    kind: "choice",
    column: "vehicle_type",
    label: "Vehicle type",
    required: true,
    choices: VEHICLE_TYPES.map((value) => ({ value, label: VEHICLE_TYPE_CONFIG[value].label })),
  },
  fields: [
    fields.name,
    {
      kind: "identifier",
      column: "registration_number",
      label: "Registration number",
      // A function, since the example changes with the type: "e.g. MH12EF9012" for commercial.
      placeholder: (draft) => examplesOf(draft).registration,
    },
    [{ ...fields.currentValue, required: true }, fields.purchaseValue],
    fields.purchaseDate,
    fields.owners,
  ],
  check: missingValue,
  load: vehicleAssetService.getVehicle,
  // Turns the links into the draft's owners; create and update make links of them again. The role
  // "owner" has to be the same in all three.
  read: ({ vehicle, links }) => [vehicle, { owners: linkedMembers(links, "owner") }],
  create: (vehicle, { owners }) =>
    vehicleAssetService.createVehicle(vehicle, linksTo(owners, "owner")),
  update: (id, vehicle, { owners }) =>
    vehicleAssetService.updateVehicle(id, vehicle, linksTo(owners, "owner")),
};

/**
 * A given type replaces the form's start, which is a car; without one, nothing is put over it.
 */
export const AddVehicleModal = ({ type, ...props }: DialogProps) => (
  <RecordDialog form={form} start={type ? { vehicle_type: type } : {}} {...props} />
);
