/** Vehicles as other records name them: the loan that paid for a car, the policy that covers it. */
import type { VehicleAsset, VehicleEntry } from "../../../common/records/assets";
import type { VehicleLink } from "../../../common/records/household";
import { InlineSensitiveIdentifier } from "../../shell/privacy/sensitive-data";
import type { LinkChoices } from "../../shell/records/record-form";
import type { ListSource, OtherList } from "../../shell/records/record-page";
import { vehicleAssetService } from "./vehicle-service";
import { formatVehicleTypeChip, getVehicleTypeConfig } from "./vehicle-types";

export const vehicleSource: ListSource = {
  load: vehicleAssetService.listVehicles,
  entries: "vehicles",
  unloaded: "Unable to load vehicles.",
};

/** What a dialog's picker of vehicles offers, or why there are none. */
export function vehicleChoices({ rows, problem }: OtherList<VehicleEntry>): LinkChoices {
  return {
    records: rows.map(({ vehicle }) => ({
      id: vehicle.id,
      name: vehicle.display_name,
      subtitle: vehicleLinkSubtitle(vehicle),
      icon: getVehicleTypeConfig(vehicle.vehicle_type).icon,
    })),
    none: problem
      ? { text: problem, icon: "car" }
      : {
          text: "No vehicles yet",
          subtitle: "Add vehicles under Other Assets → Vehicles.",
          icon: "car",
        },
  };
}

/** "Car · KA01AB1234"; privacy mode masks the number. */
export function vehicleLinkSubtitle({ vehicle_type, registration_number }: VehicleAsset) {
  const number = registration_number?.trim();
  return (
    <>
      {formatVehicleTypeChip(vehicle_type)}
      {number && " · "}
      {number && <InlineSensitiveIdentifier value={number} />}
    </>
  );
}

export function vehicleIdsFromLinks(links: readonly VehicleLink[]): number[] {
  return links
    .toSorted((a, b) => a.display_order - b.display_order)
    .map(({ vehicle_id }) => vehicle_id);
}

export function vehicleLinksFromIds(ids: readonly number[]): VehicleLink[] {
  return ids.map((vehicle_id, display_order) => ({ vehicle_id, display_order }));
}

/** In the order of the links; what isn't among the vehicles is left out. */
export function linkedVehicleNames(
  links: readonly VehicleLink[],
  vehicles: readonly VehicleEntry[],
): string[] {
  return vehicleIdsFromLinks(links).flatMap(
    (id) => vehicles.find(({ vehicle }) => vehicle.id === id)?.vehicle.display_name.trim() || [],
  );
}
