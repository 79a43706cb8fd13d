/** Real estate, gold and silver, vehicles, and anything else of value. */
import type { AccountSummaryBucket, EntityLink, HouseholdRecord } from "./household";

interface Asset extends HouseholdRecord {
  purchase_date: string | null;
  purchase_value: number | null;
}

export interface RealEstateProperty extends Asset {
  property_type: "residential" | "commercial" | "agricultural_land";
  property_address: string | null;
  latitude: number | null;
  longitude: number | null;
  size_text: string | null;
  current_value: number | null;
}

export interface VehicleAsset extends Asset {
  vehicle_type: "car" | "two_wheeler" | "commercial";
  registration_number: string | null;
  current_value: number;
}

export interface GoldSilverAsset extends Asset {
  asset_type:
    | "gold_jewellery"
    | "gold_coins_bars"
    | "sgb"
    | "silver_jewellery"
    | "silver_coins_bars";
  weight_grams: number | null;
  current_value: number;
}

export interface MiscAsset extends Asset {
  /** Free words for how much there is of it. */
  quantity: string | null;
  current_value: number;
}

export interface PropertyEntry {
  property: RealEstateProperty;
  links: EntityLink[];
}

export interface VehicleEntry {
  vehicle: VehicleAsset;
  links: EntityLink[];
}

export interface AssetEntry<Kind extends GoldSilverAsset | MiscAsset> {
  asset: Kind;
  links: EntityLink[];
}

export type PropertyBucket = AccountSummaryBucket<{ propertyIds: number[]; propertyCount: number }>;
export type VehicleBucket = AccountSummaryBucket<{ vehicleIds: number[]; vehicleCount: number }>;
/** Gold and silver, and other assets alike. */
export type AssetBucket = AccountSummaryBucket<{ assetIds: number[]; assetCount: number }>;
