/** The kinds of property, with everything that is said about each. */
import { PROPERTY_TYPES, type RealEstateProperty } from "../../../common/records/assets";
import type { IconName } from "../../shell/icons";
import { typeLabel } from "../asset-types";

type PropertyType = RealEstateProperty["property_type"];

/**
 * What a new kind of property has to bring along before it can be offered anywhere.
 */
interface PropertyTypeConfig {
  /**
   * On chips, in the type field, in the add menu and in the summary's segments.
   */
  label: string;
  /** The dialog's words. */
  addTitle: string;
  editTitle: string;
  addSuccessMessage: string;
  /**
   * In the add menu and beside the property in pickers.
   */
  icon: IconName;
  /** Examples in empty fields. */
  examples: { name: string; size: string; purchaseValue: string; currentValue: string };
}

/**
 * The Record asks for an entry for each type of the record, so a type added there doesn't compile
 * until its words are here.
 */
export const PROPERTY_TYPE_CONFIG: Record<PropertyType, PropertyTypeConfig> = {
  residential: {
    label: "Residential",
    addTitle: "Add residential property",
    editTitle: "Edit residential property",
    addSuccessMessage: "Residential property added.",
    icon: "house",
    examples: {
      name: "e.g. Indiranagar 3BHK / Standalone home Whitefield",
      size: "e.g. 1,850 sq ft",
      purchaseValue: "5000000",
      currentValue: "7500000",
    },
  },
  commercial: {
    label: "Commercial",
    addTitle: "Add commercial property",
    editTitle: "Edit commercial property",
    addSuccessMessage: "Commercial property added.",
    icon: "store",
    examples: {
      name: "e.g. MG Road shop / Office space Koramangala",
      size: "e.g. 2,400 sq ft",
      purchaseValue: "8000000",
      currentValue: "12000000",
    },
  },
  agricultural_land: {
    label: "Agricultural land",
    addTitle: "Add agricultural land",
    editTitle: "Edit agricultural land",
    addSuccessMessage: "Agricultural land added.",
    icon: "tree-pine",
    examples: {
      name: "e.g. Village plot Thanjavur / Farm land Hassan",
      size: "e.g. 2.5 acres / Survey no. 42",
      purchaseValue: "2000000",
      currentValue: "3500000",
    },
  },
};

/**
 * Follows the order of PROPERTY_TYPES, not that of the keys above.
 */
export const PROPERTY_TYPE_OPTIONS = PROPERTY_TYPES.map((value) => ({
  value,
  label: PROPERTY_TYPE_CONFIG[value].label,
}));

/**
 * Keyed by plain strings, so that a stored type can be looked up without being a known one.
 */
const LABELS = Object.fromEntries(PROPERTY_TYPE_OPTIONS.map(({ value, label }) => [value, label]));

/**
 * Takes a missing type too. What an unknown or missing one is called is up to typeLabel; the
 * fallback to a home below plays no part here.
 */
export const formatPropertyTypeLabel = (type: string | null | undefined) => typeLabel(LABELS, type);

/** A type that nobody knows gets the words of a home. */
export function getPropertyTypeConfig(type: string): PropertyTypeConfig {
  // The cast only satisfies the compiler; the fallback does the work at run time. The page relies
  // on it with the chip "all", which is no type and gets "Add residential property".
  return PROPERTY_TYPE_CONFIG[type as PropertyType] ?? PROPERTY_TYPE_CONFIG.residential;
}
