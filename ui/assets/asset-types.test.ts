/*
 * Checks how assets are grouped by type and how the words for a type are chosen, with plain values
 * and nothing rendered. The shares are tested through two functions together: one makes the
 * segments, the other sets them against the total.
 */
import { expect, test } from "vitest";
import { PROPERTY_TYPES } from "../../common/records/assets";
import { capitalized } from "../../common/text";
import { sharesOf } from "../shell/charts/shares";
import { segmentsByType, sumCurrentValue } from "./asset-types";
import { formatGoldSilverAssetTypeChip, goldSilverTexts } from "./gold-silver/gold-silver-types";
import { formatPropertyTypeLabel, getPropertyTypeConfig } from "./property/property-types";

test("each type has its share of everything that there is", () => {
  const items = [
    { type: "commercial", current_value: 100 },
    { type: "residential", current_value: 250 },
    { type: "houseboat", current_value: 50 },
    { type: "residential", current_value: null },
  ];
  // The total is 100 + 250 + 50 + 0 = 400, so 250 is 62.5 percent and 100 is 25. The houseboat has
  // no segment but still counts in the total, which is why the shares add up to 87.5 and not 100.
  const segments = segmentsByType(items, PROPERTY_TYPES, ({ type }) => type, capitalized);
  expect(sharesOf(segments, sumCurrentValue(items))).toEqual([
    { id: "residential", label: "Residential", value: 250, sharePercent: 62.5 },
    { id: "commercial", label: "Commercial", value: 100, sharePercent: 25 },
  ]);
});

test("a type that nobody knows shows its own word", () => {
  // Objects inherit "constructor", so a lookup that did not ask for own keys would find a function
  // here instead of keeping the word.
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
