/** The kinds of vehicles, with everything that is said about each. */
import { VEHICLE_TYPES, type VehicleAsset } from "../../../common/records/assets";
import type { IconName } from "../../shell/icons";
import { typeLabel } from "../asset-types";

type VehicleType = VehicleAsset["vehicle_type"];

interface VehicleTypeConfig {
  label: string;
  /** On cards and in lists of vehicles. */
  chipLabel: string;
  icon: IconName;
  /** Examples in empty fields. */
  examples: { name: string; registration: string; purchaseValue: string; currentValue: string };
}

export const VEHICLE_TYPE_CONFIG: Record<VehicleType, VehicleTypeConfig> = {
  car: {
    label: "Car",
    chipLabel: "Car",
    icon: "car",
    examples: {
      name: "e.g. Honda City 2020",
      registration: "e.g. KA01AB1234",
      purchaseValue: "850000",
      currentValue: "650000",
    },
  },
  two_wheeler: {
    label: "Two wheeler",
    chipLabel: "Two wheeler",
    icon: "motorbike",
    examples: {
      name: "e.g. Activa 6G",
      registration: "e.g. TN09CD5678",
      purchaseValue: "95000",
      currentValue: "75000",
    },
  },
  commercial: {
    label: "Commercial vehicle",
    chipLabel: "Commercial",
    icon: "truck",
    examples: {
      name: "e.g. Tata Ace",
      registration: "e.g. MH12EF9012",
      purchaseValue: "450000",
      currentValue: "380000",
    },
  },
};

/** A type that nobody knows gets the words of a car. */
export function getVehicleTypeConfig(type: string): VehicleTypeConfig {
  return VEHICLE_TYPE_CONFIG[type as VehicleType] ?? VEHICLE_TYPE_CONFIG.car;
}

/** The dialog's words: "Add two wheeler". */
export function vehicleTexts(type: string) {
  const { label } = getVehicleTypeConfig(type);
  const called = label.toLowerCase();
  return { add: `Add ${called}`, edit: `Edit ${called}`, added: `${label} added.` };
}

const CHIP_LABELS = Object.fromEntries(
  VEHICLE_TYPES.map((type) => [type, VEHICLE_TYPE_CONFIG[type].chipLabel]),
);

export const formatVehicleTypeChip = (type: string | null | undefined) =>
  typeLabel(CHIP_LABELS, type);
