/** The kinds of gold and silver, with everything that is said about each. */
import { GOLD_SILVER_ASSET_TYPES, type GoldSilverAsset } from "../../../common/records/assets";
import type { IconName } from "../../shell/icons";
import { typeLabel } from "../asset-types";

type GoldSilverType = GoldSilverAsset["asset_type"];

interface GoldSilverTypeConfig {
  label: string;
  /**
   * Short, for the cards. Only silver says its metal here; "Jewellery" alone means gold.
   */
  chipLabel: string;
  icon: IconName;
  /** Examples in empty fields. */
  examples: {
    name: string;
    weight: string;
    /**
     * Both amounts are bare digits, unlike the other examples, which bring their own "e.g.".
     */
    purchaseValue: string;
    currentValue: string;
    notes: string;
  };
}

export const GOLD_SILVER_TYPE_CONFIG: Record<GoldSilverType, GoldSilverTypeConfig> = {
  gold_jewellery: {
    label: "Gold jewellery",
    chipLabel: "Jewellery",
    icon: "gem",
    examples: {
      name: "e.g. Meera's wedding set",
      weight: "e.g. 180",
      purchaseValue: "400000",
      currentValue: "550000",
      notes: "e.g. 22k purity, stored in bank locker, valued at ₹6,200/g on 01 Jan 2026",
    },
  },
  gold_coins_bars: {
    label: "Gold coins & bars",
    chipLabel: "Coins & bars",
    icon: "circle-star",
    examples: {
      name: "e.g. Gold coins 2020",
      weight: "e.g. 50",
      purchaseValue: "250000",
      currentValue: "320000",
      notes: "e.g. 24k, stored at home",
    },
  },
  sgb: {
    label: "Sovereign Gold Bond",
    chipLabel: "SGB",
    icon: "banknote",
    examples: {
      name: "e.g. SGB 2022 Series IV",
      weight: "e.g. 10",
      purchaseValue: "54090",
      currentValue: "65000",
      notes:
        "e.g. 10 units, Series IV, Issue price ₹5,409/unit. Note: Demat SGBs may also appear in Stocks & ETFs.",
    },
  },
  silver_jewellery: {
    label: "Silver jewellery",
    chipLabel: "Silver jewellery",
    icon: "gem",
    examples: {
      name: "e.g. Silver anklets",
      weight: "e.g. 500",
      purchaseValue: "80000",
      currentValue: "95000",
      notes: "e.g. 92.5% silver",
    },
  },
  silver_coins_bars: {
    label: "Silver coins & bars",
    chipLabel: "Silver coins & bars",
    icon: "circle-star",
    examples: {
      name: "e.g. Silver coins",
      weight: "e.g. 2",
      purchaseValue: "150000",
      currentValue: "180000",
      notes: "e.g. 999 purity",
    },
  },
};

/** A type that nobody knows gets the words of gold jewellery. */
export function getGoldSilverTypeConfig(type: string): GoldSilverTypeConfig {
  // The record covers each GoldSilverType, but the cast lets in strings that are none, and for
  // those the lookup gives undefined. The chips treat such a type differently: typeLabel shows its
  // own word.
  return GOLD_SILVER_TYPE_CONFIG[type as GoldSilverType] ?? GOLD_SILVER_TYPE_CONFIG.gold_jewellery;
}

/** The dialog's words: "Add gold coins & bars", but the bond keeps its capitals. */
export function goldSilverTexts(type: string) {
  const { label } = getGoldSilverTypeConfig(type);
  // Lower case is for the middle of a phrase only, so "silver_coins_bars" gives "Add silver coins
  // & bars" but "Silver coins & bars added." An unknown type reads as "Add gold jewellery", since
  // its label comes from the fallback.
  const called = type === "sgb" ? label : label.toLowerCase();
  return { add: `Add ${called}`, edit: `Edit ${called}`, added: `${label} added.` };
}

/**
 * Taken from the config, so that each label is written once. The entries become own keys of the
 * object, which typeLabel insists on.
 */
const CHIP_LABELS = Object.fromEntries(
  GOLD_SILVER_ASSET_TYPES.map((type) => [type, GOLD_SILVER_TYPE_CONFIG[type].chipLabel]),
);

/**
 * "sgb" gives "SGB", an unknown word is shown trimmed, and null or blank gives a dash.
 */
export const formatGoldSilverAssetTypeChip = (type: string | null | undefined) =>
  typeLabel(CHIP_LABELS, type);

/**
 * The tuple type demands at least one type for a chip, so taking the first needs no check; the
 * page's own fallback to gold jewellery serves only when there is no such chip.
 */
interface GoldSilverChip {
  id: string;
  label: string;
  /** An asset added below the chip begins as the first of them. */
  types: readonly [GoldSilverType, ...GoldSilverType[]];
}

/** Silver shows below two chips: by its form, and as silver. */
export const GOLD_SILVER_FILTER_CATEGORIES: readonly GoldSilverChip[] = [
  { id: "jewellery", label: "Jewellery", types: ["gold_jewellery", "silver_jewellery"] },
  { id: "coins_bars", label: "Coins & bars", types: ["gold_coins_bars", "silver_coins_bars"] },
  { id: "sgb", label: "Sovereign Gold Bonds", types: ["sgb"] },
  { id: "silver", label: "Silver", types: ["silver_jewellery", "silver_coins_bars"] },
];

/** "180 g", "10.50 g", or nothing. */
export function formatWeightLine(grams: number | null): string {
  // Null and 0 both mean that there is no weight to show. The card drops the empty string.
  if (!grams) return "";
  // Whole grams stay as they are; others get exactly two decimals, so 10.5 becomes "10.50 g" and
  // 10.004 becomes "10.00 g".
  return `${Number.isInteger(grams) ? grams : grams.toFixed(2)} g`;
}
