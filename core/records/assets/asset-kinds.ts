/** How property, vehicles, gold and silver and other assets are written down. */
import {
  GOLD_SILVER_ASSET_TYPES,
  type GoldSilverAsset,
  MISC_QUANTITY_MAX_LENGTH,
  type MiscAsset,
  type OtherAssetName,
  PROPERTY_TYPES,
  type RealEstateProperty,
  VEHICLE_TYPES,
  type VehicleAsset,
} from "../../../common/records/assets";
import type { EntityLink } from "../../../common/records/household";
import { counted } from "../../../common/text";
import { vehiclePolicyStore } from "../insurance/policy-kinds";
import { loanStore } from "../loans/loan-kind";
import { negative, type RecordKind } from "../record-kind";

type Owners = { links: EntityLink[] };

export const properties: RecordKind<"property", RealEstateProperty, Owners> = {
  table: "real_estate_properties",
  key: "property",
  called: { one: "property", all: "properties" },
  columns: {
    property_type: "word",
    property_address: "text",
    latitude: "number",
    longitude: "number",
    size_text: "text",
    purchase_date: "text",
    purchase_value: "number",
    current_value: "number",
  },
  links: {
    links: { table: "real_estate_property_profiles", record: "property_id", to: "profile_id" },
  },
  worth: ({ current_value }) => ({ name: "assets.realEstate", value: current_value ?? 0 }),
  check: ({ property_type, purchase_value, current_value }) =>
    unknownType(PROPERTY_TYPES, property_type, "Please select a property type.") ??
    negative(purchase_value, "Purchase value") ??
    negative(current_value, "Current value"),
  neededBy: (id) =>
    namedBy("property", "loan", "home loan", loanStore.namesLinkedTo("propertyLinks", id)),
};

export const vehicles: RecordKind<"vehicle", VehicleAsset, Owners> = {
  table: "vehicles",
  key: "vehicle",
  called: { one: "vehicle", all: "vehicles" },
  columns: {
    vehicle_type: "word",
    registration_number: "text",
    purchase_date: "text",
    purchase_value: "number",
    current_value: "number",
  },
  links: { links: { table: "vehicle_profiles", record: "vehicle_id", to: "profile_id" } },
  worth: ({ current_value }) => ({ name: "assets.vehicles", value: current_value }),
  check: (vehicle) =>
    unknownType(VEHICLE_TYPES, vehicle.vehicle_type, "Please select a valid vehicle type.") ??
    brokenValue(vehicle),
  neededBy: (id) => {
    const policies = vehiclePolicyStore.namesLinkedTo("vehicleLinks", id);
    const loans = loanStore.namesLinkedTo("vehicleLinks", id);
    if (policies.length > 0 && loans.length > 0)
      return "This vehicle is linked to vehicle insurance and vehicle loans. Remove those links before deleting.";
    return (
      namedBy("vehicle", "policy", "vehicle insurance policy", policies) ??
      namedBy("vehicle", "loan", "vehicle loan", loans)
    );
  },
};

export const goldSilver: RecordKind<"asset", GoldSilverAsset, Owners> = {
  table: "gold_silver_assets",
  key: "asset",
  called: { one: "asset", all: "gold and silver assets" },
  columns: {
    asset_type: "word",
    weight_grams: "number",
    purchase_date: "text",
    purchase_value: "number",
    current_value: "number",
  },
  links: { links: { table: "gold_silver_asset_profiles", record: "asset_id", to: "profile_id" } },
  worth: ({ current_value }) => ({ name: "assets.goldSilver", value: current_value }),
  check: (asset) =>
    unknownType(GOLD_SILVER_ASSET_TYPES, asset.asset_type, "Please select a valid asset type.") ??
    brokenValue(asset) ??
    negative(asset.weight_grams, "Weight"),
};

export const miscAssets: RecordKind<"asset", MiscAsset, Owners> = {
  table: "misc_assets",
  key: "asset",
  called: { one: "asset", all: "assets" },
  columns: {
    quantity: "text",
    purchase_date: "text",
    purchase_value: "number",
    current_value: "number",
  },
  links: { links: { table: "misc_asset_profiles", record: "asset_id", to: "profile_id" } },
  worth: ({ current_value }) => ({ name: "assets.misc", value: current_value }),
  check: brokenValue,
  settle: (asset, owners) => [
    { ...asset, quantity: asset.quantity?.slice(0, MISC_QUANTITY_MAX_LENGTH) ?? null },
    owners,
  ],
};

/** By the names of their requests. */
export const OTHER_ASSETS = {
  goldSilver,
  vehicles,
  misc: miscAssets,
} satisfies Record<OtherAssetName, object>;

function unknownType(types: readonly string[], type: string, sentence: string) {
  return types.includes(type) ? undefined : sentence;
}

/** A property needn't have a value, everything else does; nothing is one too. */
function brokenValue(asset: Pick<MiscAsset, "current_value" | "purchase_value">) {
  if (!Number.isFinite(asset.current_value)) return "Please enter the current estimated value.";
  return (
    negative(asset.current_value, "Current value") ??
    negative(asset.purchase_value, "Purchase value")
  );
}

/** "This vehicle is linked to Car cover and 2 other vehicle insurance policies. …" */
function namedBy(asset: string, called: string, calledInFull: string, names: readonly string[]) {
  const [first, ...others] = names;
  if (first === undefined) return undefined;
  if (others.length === 0)
    return `This ${asset} is linked to ${first}. Remove it from the ${called} before deleting.`;
  const many = `${calledInFull}s`.replace(/ys$/, "ies");
  const rest = counted(others.length, `other ${calledInFull}`, `other ${many}`);
  return `This ${asset} is linked to ${first} and ${rest}. Remove those links before deleting.`;
}
