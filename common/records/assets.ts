/** Real estate, gold and silver, vehicles, and anything else of value. */
import type {
  AccountSummaryBucket,
  EntityLink,
  HouseholdRecord,
  RecordFields,
  Summary,
} from "./household";
import type { CommandResult, RecordResult } from "./results";

/**
 * The record types below draw their unions from these lists, so a value added here is at once
 * allowed there.
 */
export const PROPERTY_TYPES = ["residential", "commercial", "agricultural_land"] as const;
export const VEHICLE_TYPES = ["car", "two_wheeler", "commercial"] as const;
export const GOLD_SILVER_ASSET_TYPES = [
  "gold_jewellery",
  "gold_coins_bars",
  "sgb",
  "silver_jewellery",
  "silver_coins_bars",
] as const;

/** In characters. */
export const MISC_QUANTITY_MAX_LENGTH = 200;

/**
 * What the four kinds of assets share. Both purchase fields can be null, so a gain can't be worked
 * out for each record.
 */
interface Asset extends HouseholdRecord {
  purchase_date: string | null;
  purchase_value: number | null;
}

export interface RealEstateProperty extends Asset {
  property_type: (typeof PROPERTY_TYPES)[number];
  property_address: string | null;
  latitude: number | null;
  longitude: number | null;
  size_text: string | null;
  /**
   * Null is possible here, unlike in the other three kinds, so a sum over properties has to handle
   * a missing value.
   */
  current_value: number | null;
}

export interface VehicleAsset extends Asset {
  vehicle_type: (typeof VEHICLE_TYPES)[number];
  registration_number: string | null;
  current_value: number;
}

export interface GoldSilverAsset extends Asset {
  asset_type: (typeof GOLD_SILVER_ASSET_TYPES)[number];
  /**
   * Null is allowed for all five types, so code that works by weight needs an answer for records
   * without one.
   */
  weight_grams: number | null;
  current_value: number;
}

export interface MiscAsset extends Asset {
  /** Free words for how much there is of it. */
  quantity: string | null;
  current_value: number;
}

/**
 * The record and its links travel side by side, since the links aren't a field of the record. Each
 * family of entries has its own key for the record: property, vehicle or asset.
 */
export interface PropertyEntry {
  property: RealEstateProperty;
  links: EntityLink[];
}

export interface VehicleEntry {
  vehicle: VehicleAsset;
  links: EntityLink[];
}

export interface AssetEntry<Kind extends Asset> {
  asset: Kind;
  links: EntityLink[];
}

/**
 * The three buckets differ only in the names of their ids and count, so code that handles them
 * alike has to map those names first.
 */
export type PropertyBucket = AccountSummaryBucket<{ propertyIds: number[]; propertyCount: number }>;
export type VehicleBucket = AccountSummaryBucket<{ vehicleIds: number[]; vehicleCount: number }>;
/** Gold and silver, and other assets alike. */
export type AssetBucket = AccountSummaryBucket<{ assetIds: number[]; assetCount: number }>;

/** Of every kind whose records are just called assets. */
interface Assets<Kind extends Asset> {
  /**
   * Gold and silver and the other assets share these five requests; only the type of the record
   * differs.
   */
  listAssets(): RecordResult<{ assets: AssetEntry<Kind>[] }>;
  getAsset(id: number): RecordResult<AssetEntry<Kind>>;
  /**
   * The owners go in as a separate list and come back as the links of the entry.
   */
  createAsset(asset: RecordFields<Kind>, owners: EntityLink[]): RecordResult<AssetEntry<Kind>>;
  updateAsset(
    id: number,
    asset: RecordFields<Kind>,
    owners: EntityLink[],
  ): RecordResult<AssetEntry<Kind>>;
  deleteAsset(id: number): CommandResult;
}

/**
 * The keys at this level are the names of the kinds. The table list below must have exactly the
 * same keys, or it doesn't compile.
 */
export interface OtherAssetRequests {
  goldSilver: { assets: Assets<GoldSilverAsset>; summary: Summary<AssetBucket> };
  /**
   * Written out in full because the requests and the record's key say "vehicle" where the shared
   * interface says "asset".
   */
  vehicles: {
    assets: {
      listVehicles(): RecordResult<{ vehicles: VehicleEntry[] }>;
      getVehicle(id: number): RecordResult<VehicleEntry>;
      createVehicle(
        vehicle: RecordFields<VehicleAsset>,
        owners: EntityLink[],
      ): RecordResult<VehicleEntry>;
      updateVehicle(
        id: number,
        vehicle: RecordFields<VehicleAsset>,
        owners: EntityLink[],
      ): RecordResult<VehicleEntry>;
      deleteVehicle(id: number): CommandResult;
    };
    summary: Summary<VehicleBucket>;
  };
  misc: { assets: Assets<MiscAsset>; summary: Summary<AssetBucket> };
}

/**
 * What the household owns besides money and property: each kind by the name that it has among the
 * requests and in the net worth, with its table. The tabs, the overview and the net worth show them in
 * this order.
 */
export const OTHER_ASSET_TABLES = {
  goldSilver: "gold_silver_assets",
  vehicles: "vehicles",
  misc: "misc_assets",
} as const satisfies Record<keyof OtherAssetRequests, string>;

export type OtherAssetName = keyof typeof OTHER_ASSET_TABLES;
/**
 * Object.keys gives the keys in the order they are written above, so moving a line there changes
 * the order here. It returns plain strings by type, hence the cast.
 */
export const OTHER_ASSET_NAMES = Object.keys(OTHER_ASSET_TABLES) as OtherAssetName[];

/**
 * Property stands apart from the other assets and isn't among their names, so a loop over those
 * names doesn't reach it.
 */
export interface RealEstateRequests {
  properties: {
    listProperties(): RecordResult<{ properties: PropertyEntry[] }>;
    getProperty(id: number): RecordResult<PropertyEntry>;
    createProperty(
      property: RecordFields<RealEstateProperty>,
      owners: EntityLink[],
    ): RecordResult<PropertyEntry>;
    updateProperty(
      id: number,
      property: RecordFields<RealEstateProperty>,
      owners: EntityLink[],
    ): RecordResult<PropertyEntry>;
    deleteProperty(id: number): CommandResult;
  };
  summary: Summary<PropertyBucket>;
}
