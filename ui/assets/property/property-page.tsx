/** The page of property, as a table. */
import {
  PROPERTY_TYPES,
  type PropertyBucket,
  type PropertyEntry,
} from "../../../common/records/assets";
import { familyAccountOptions } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { CardProps, RecordPage, SummaryProps } from "../../shell/records/record-page";
import { AssetCard } from "../asset-card";
import { AssetSummary } from "../asset-summary";
import { segmentsByType } from "../asset-types";
import { AddRealEstatePropertyModal } from "./property-dialog";
import { propertySource } from "./property-links";
import { realEstatePropertyService } from "./property-service";
import {
  formatPropertyTypeLabel,
  getPropertyTypeConfig,
  PROPERTY_TYPE_CONFIG,
} from "./property-types";

/**
 * The key "properties" ties the parts of the page together: the list, the offers to add, the empty
 * state and the card all name it.
 */
interface Rows {
  properties: PropertyEntry;
}

const page: RecordPage<Rows, PropertyBucket> = {
  title: "Real estate",
  subtitle: "Homes, land, and commercial property.",
  outside: "Real estate is available in the desktop app.",
  failure: "Something went wrong loading properties.",
  accounts: realEstatePropertyService.getAccountsSummary,
  accountOptions: (accounts) => familyAccountOptions("realEstate", accounts),
  lists: {
    properties: {
      ...propertySource,
      // An entry holds the property beside its links. This takes out the bare record, while the
      // card below still gets the whole row.
      record: ({ property }) => property,
      typeOf: ({ property }) => property.property_type,
      documentsOf: "real_estate_properties",
      idsOf: ({ propertyIds }) => propertyIds,
      remove: realEstatePropertyService.deleteProperty,
      Card: RealEstatePropertyCard,
      dialog: (props) => <AddRealEstatePropertyModal {...props} />,
    },
  },
  add: PROPERTY_TYPES.map((type) => {
    // The type goes along with each offer, so that the dialog can start with it already chosen.
    const { label, icon } = PROPERTY_TYPE_CONFIG[type];
    return { label, icon, list: "properties", type };
  }),
  chipsLabel: "Property type",
  chips: [
    { id: "all", label: "All", covers: () => true },
    ...PROPERTY_TYPES.map((type) => ({
      id: type,
      label: PROPERTY_TYPE_CONFIG[type].label,
      // Compares the stored type as it is. A property of an unknown type is therefore found under
      // "All" only, though its icon and words fall back to those of a home.
      covers: ({ row }: { row: PropertyEntry }) => row.property.property_type === type,
    })),
  ],
  isTwoWide: true,
  // With anything there, this has nothing to say. Otherwise the words follow the chip:
  // "commercial" gives "No commercial properties yet" and "Add commercial property". The chip
  // "all" is no type, so the headline falls back to "No properties yet", and the button gets the
  // words of a home, which fits the type "residential" that is handed on.
  emptyState: (chip, isAnythingThere) => {
    if (isAnythingThere) return undefined;
    return {
      headline: EMPTY_HEADLINES[chip] ?? "No properties yet",
      description: "Add residential, commercial, or agricultural property with values and owners.",
      button: getPropertyTypeConfig(chip).addTitle,
      adds: "properties",
      type: chip === "all" ? "residential" : chip,
    };
  },
  filtered: {
    headline: "No properties match your filter",
    noAccount: "Please select at least one family account to view real estate properties.",
  },
  deleting: { called: "property", isTitled: true },
  Summary,
};

/**
 * The keys are ids of chips, and "all" is left to the fallback in emptyState. Standing below the
 * page is fine because it is read only when emptyState runs, after the module has loaded.
 */
const EMPTY_HEADLINES: { readonly [chip: string]: string } = {
  residential: "No residential properties yet",
  commercial: "No commercial properties yet",
  agricultural_land: "No agricultural land yet",
};

export const RealEstatePage = () => <RecordListPage page={page} />;

/**
 * Takes the row out and passes the other props on as they come, so the card's actions stay with
 * the list page.
 */
function RealEstatePropertyCard({ row, ...card }: CardProps<Rows, "properties">) {
  const { property, links } = row;
  const type = formatPropertyTypeLabel(property.property_type);
  return <AssetCard {...card} asset={property} links={links} meta={type} />;
}

function Summary({ shown }: SummaryProps<Rows>) {
  // Stays undefined while the list isn't there, which AssetSummary gets as it is, apart from an
  // empty list. The segments need an array and get an empty one then.
  const properties = shown.properties?.map(({ property }) => property);
  return (
    <AssetSummary
      label="Total property value"
      assets={properties}
      called={["property", "properties"]}
      segments={segmentsByType(
        properties ?? [],
        PROPERTY_TYPES,
        ({ property_type }) => property_type,
        (type) => PROPERTY_TYPE_CONFIG[type].label,
      )}
    />
  );
}
