/** What the household owns besides money: vehicles, property, gold and silver, other things. */
import { memberLinks, RECORD_ID, type Table, TIMES } from "../table";

export const assets: Table[] = [
  {
    name: "vehicles",
    columns: `
      ${RECORD_ID},
      display_name TEXT NOT NULL UNIQUE,
      vehicle_type TEXT NOT NULL,
      registration_number TEXT,
      purchase_date TEXT,
      purchase_value REAL,
      current_value REAL NOT NULL,
      notes TEXT,
      ${TIMES}`,
  },
  memberLinks("vehicle_profiles", "vehicle_id", "vehicles"),
  {
    name: "real_estate_properties",
    columns: `
      ${RECORD_ID},
      display_name TEXT NOT NULL UNIQUE,
      property_type TEXT NOT NULL,
      property_address TEXT,
      latitude REAL,
      longitude REAL,
      size_text TEXT,
      purchase_date TEXT,
      purchase_value REAL,
      current_value REAL,
      notes TEXT,
      ${TIMES}`,
  },
  memberLinks("real_estate_property_profiles", "property_id", "real_estate_properties"),
  {
    name: "gold_silver_assets",
    columns: `
      ${RECORD_ID},
      display_name TEXT NOT NULL UNIQUE,
      asset_type TEXT NOT NULL,
      weight_grams REAL,
      purchase_date TEXT,
      purchase_value REAL,
      current_value REAL NOT NULL,
      notes TEXT,
      ${TIMES}`,
  },
  memberLinks("gold_silver_asset_profiles", "asset_id", "gold_silver_assets"),
  {
    name: "misc_assets",
    columns: `
      ${RECORD_ID},
      display_name TEXT NOT NULL UNIQUE,
      quantity TEXT,
      purchase_date TEXT,
      purchase_value REAL,
      current_value REAL NOT NULL,
      notes TEXT,
      ${TIMES}`,
  },
  memberLinks("misc_asset_profiles", "asset_id", "misc_assets"),
];
