/** Vehicles as the loans and policies that name them show them. */
import type { VehicleAsset, VehicleEntry } from "../../../common/records/assets";
import type { VehicleLink } from "../../../common/records/household";
import { getDisplayValue } from "../../shell/privacy/masking";
import type { OtherList } from "../../shell/records/record-page";
import { vehicleAssetService } from "../asset-services";
import { formatVehicleTypeChip, getVehicleTypeConfig } from "./vehicle-types";

/** Where a page reads them from. */
export const VEHICLE_LIST = {
  load: vehicleAssetService.listVehicles,
  entries: "vehicles",
  unloaded: "Unable to load vehicles.",
};

export function vehicleIdsFromLinks(links: readonly VehicleLink[]): number[] {
  return links
    .toSorted((a, b) => a.display_order - b.display_order)
    .map(({ vehicle_id }) => vehicle_id);
}

export function vehicleLinksFromIds(ids: readonly number[]): VehicleLink[] {
  return ids.map((vehicle_id, display_order) => ({ vehicle_id, display_order }));
}

/** In the order of the links; a vehicle that isn't listed is left out. */
export function linkedVehicleNames(
  links: readonly VehicleLink[],
  vehicles: readonly VehicleEntry[],
): string[] {
  return vehicleIdsFromLinks(links).flatMap(
    (id) => vehicles.find(({ vehicle }) => vehicle.id === id)?.vehicle.display_name.trim() || [],
  );
}

/** What a field needs to pick from them, and to say why there are none. */
export function pickableVehicles({ rows, problem }: OtherList<VehicleEntry>, isHidden: boolean) {
  return {
    records: rows.map(({ vehicle }) => ({
      id: vehicle.id,
      name: vehicle.display_name,
      subtitle: vehicleLinkSubtitle(vehicle, isHidden),
      icon: getVehicleTypeConfig(vehicle.vehicle_type).icon,
    })),
    none: problem
      ? { text: problem, icon: "car" as const }
      : {
          text: "No vehicles yet",
          subtitle: "Add vehicles under Other Assets → Vehicles.",
          icon: "car" as const,
        },
  };
}

/** "Car · KA01AB1234" */
function vehicleLinkSubtitle(vehicle: VehicleAsset, isHidden: boolean): string {
  const number = vehicle.registration_number?.trim();
  const type = formatVehicleTypeChip(vehicle.vehicle_type);
  return number ? `${type} · ${getDisplayValue(number, "identifier", isHidden)}` : type;
}
