/** The page of vehicles, as a table. */
import {
  VEHICLE_TYPES,
  type VehicleAsset,
  type VehicleBucket,
  type VehicleEntry,
} from "../../../common/records/assets";
import { counted } from "../../../common/text";
import { accountOption } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { CardProps, RecordPage, SummaryProps } from "../../shell/records/record-page";
import { AssetCard } from "../asset-card";
import { AssetSummary } from "../asset-summary";
import { segmentsByType } from "../asset-types";
import { AddVehicleModal } from "./vehicle-dialog";
import { vehicleLinkSubtitle, vehicleSource } from "./vehicle-links";
import { vehicleAssetService } from "./vehicle-service";
import { VEHICLE_TYPE_CONFIG, vehicleTexts } from "./vehicle-types";

/**
 * The key "vehicles" is what the list, the offers to add, the empty state and the card go by, so
 * it can't be renamed in one place alone.
 */
export interface VehicleRows {
  vehicles: VehicleEntry;
}

/**
 * Makes the chip for one type, with the short label: "Commercial" here, where the summary says
 * "Commercial vehicle".
 */
const isOf = (type: VehicleAsset["vehicle_type"]) => ({
  id: type,
  label: VEHICLE_TYPE_CONFIG[type].chipLabel,
  // Compares the stored type as it is, so a vehicle of an unknown type shows up under "All" only.
  covers: ({ row }: { row: VehicleEntry }) => row.vehicle.vehicle_type === type,
});

export const vehiclePage: RecordPage<VehicleRows, VehicleBucket> = {
  title: "Vehicles",
  subtitle: "Cars, two wheelers, and commercial vehicles",
  outside: "Vehicles are only available in the desktop app.",
  failure: "Something went wrong loading vehicles.",
  accounts: vehicleAssetService.getAccountsSummary,
  // Each account is offered with its own count of vehicles beside it.
  accountOptions: (accounts) =>
    accounts.map((each) => accountOption(each, counted(each.vehicleCount, "vehicle"))),
  lists: {
    vehicles: {
      ...vehicleSource,
      // Takes the bare vehicle out of its entry; the card still gets the links from the whole row.
      record: ({ vehicle }) => vehicle,
      typeOf: ({ vehicle }) => vehicle.vehicle_type,
      documentsOf: "vehicles",
      idsOf: ({ vehicleIds }) => vehicleIds,
      remove: vehicleAssetService.deleteVehicle,
      Card: VehicleCard,
      // Passes on the type that came with an offer, if there is one, for the dialog to start with.
      dialog: (props) => <AddVehicleModal {...props} />,
    },
  },
  add: VEHICLE_TYPES.map((type) => {
    const { label, icon } = VEHICLE_TYPE_CONFIG[type];
    return { label, icon, list: "vehicles", type };
  }),
  chipsLabel: "Vehicle type",
  chips: [{ id: "all", label: "All", covers: () => true }, ...VEHICLE_TYPES.map(isOf)],
  isUngrouped: true,
  isTwoWide: true,
  // Only speaks when there is nothing at all. The chip "two_wheeler" gives the button "Add two
  // wheeler" and hands on that type. The chip "all" is no type: vehicleTexts falls back to a car
  // and says "Add car", so the type handed on has to be "car" as well.
  emptyState: (chip, isAnythingThere) =>
    isAnythingThere
      ? undefined
      : {
          headline: chip === "all" ? "No vehicles yet" : "No vehicles in this category",
          description:
            "Add cars, two wheelers, or commercial vehicles with estimated values and owners.",
          button: vehicleTexts(chip).add,
          adds: "vehicles",
          type: chip === "all" ? "car" : chip,
        },
  filtered: {
    headline: "No vehicles match your filter",
    noAccount: "Please select at least one family account to view vehicles.",
  },
  deleting: { called: "vehicle", isTitled: true, done: "Vehicle deleted." },
  Summary,
};

export const VehiclesPage = () => <RecordListPage page={vehiclePage} />;

/**
 * The subtitle is an element and not a string, because the registration number in it is masked in
 * privacy mode.
 */
function VehicleCard({ row: { vehicle, links }, ...card }: CardProps<VehicleRows, "vehicles">) {
  return <AssetCard {...card} asset={vehicle} links={links} meta={vehicleLinkSubtitle(vehicle)} />;
}

function Summary({ shown }: SummaryProps<VehicleRows>) {
  // Undefined means that the list isn't there, and AssetSummary gets it as such; an empty array
  // would say that there are no vehicles. Only the segments take an empty array in its place.
  const vehicles = shown.vehicles?.map(({ vehicle }) => vehicle);
  return (
    <AssetSummary
      label="Total value"
      assets={vehicles}
      called={["vehicle"]}
      segments={segmentsByType(
        vehicles ?? [],
        VEHICLE_TYPES,
        ({ vehicle_type }) => vehicle_type,
        (type) => VEHICLE_TYPE_CONFIG[type].label,
      )}
    />
  );
}
