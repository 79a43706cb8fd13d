import { expect, test } from "vitest";
import { breakdownCurrentValue } from "./asset-types";
import {
  formatGoldSilverAssetTypeChip,
  goldSilverTexts,
  matchesGoldSilverFilter,
} from "./gold-silver/gold-silver-types";
import {
  formatPropertyTypeLabel,
  getPropertyTypeConfig,
  REAL_ESTATE_PROPERTY_TYPES,
} from "./property/property-types";

test("each type has its share of everything that there is", () => {
  const breakdown = (...values: [type: string, current_value: number | null][]) =>
    breakdownCurrentValue(
      values.map(([type, current_value]) => ({ type, current_value })),
      REAL_ESTATE_PROPERTY_TYPES,
      ({ type }) => type,
    );
  expect(
    breakdown(["commercial", 100], ["residential", 250], ["houseboat", 50], ["residential", null]),
  ).toEqual([
    { type: "residential", amount: 250, percentage: 62.5 },
    { type: "commercial", amount: 100, percentage: 25 },
  ]);
  expect(breakdown(["residential", 0], ["commercial", null])).toEqual([]);
});

test("a type that nobody knows shows its own word", () => {
  expect([" houseboat ", "constructor", " ", null].map(formatPropertyTypeLabel)).toEqual([
    "houseboat",
    "constructor",
    "—",
    "—",
  ]);
  expect(getPropertyTypeConfig("houseboat").label).toBe("Residential");
  expect(formatGoldSilverAssetTypeChip("sgb")).toBe("SGB");
});

test("the dialog of gold and silver names what is added", () => {
  expect(goldSilverTexts("sgb").add).toBe("Add Sovereign Gold Bond");
  expect(goldSilverTexts("silver_coins_bars")).toEqual({
    add: "Add silver coins & bars",
    edit: "Edit silver coins & bars",
    added: "Silver coins & bars added.",
  });
});

test("silver jewellery is found as jewellery and as silver", () => {
  const chips = ["all", "jewellery", "coins_bars", "sgb", "silver"];
  expect(chips.filter((chip) => matchesGoldSilverFilter("silver_jewellery", chip))).toEqual([
    "all",
    "jewellery",
    "silver",
  ]);
});
