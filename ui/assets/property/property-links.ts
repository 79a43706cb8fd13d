/** Properties as home loans name them. */
import type { PropertyEntry } from "../../../common/records/assets";
import type { PropertyLink } from "../../../common/records/household";
import type { LinkChoices } from "../../shell/records/record-form";
import type { ListSource, OtherList } from "../../shell/records/record-page";
import { realEstatePropertyService } from "./property-service";
import { formatPropertyTypeLabel, getPropertyTypeConfig } from "./property-types";

/**
 * The page of property spreads this into its own list, so a change here changes that page too.
 */
export const propertySource: ListSource = {
  load: realEstatePropertyService.listProperties,
  entries: "properties",
  unloaded: "Unable to load properties.",
};

/** What a dialog's picker of properties offers, or why there are none. */
export function propertyChoices({ rows, problem }: OtherList<PropertyEntry>): LinkChoices {
  // A size that is missing or blank is filtered out before the join, so the subtitle is
  // "Residential · 1,850 sq ft" or just "Residential", without a loose dot. The words for none are
  // given even when there are rows, and a problem goes before "No properties yet".
  return {
    records: rows.map(({ property }) => ({
      id: property.id,
      name: property.display_name,
      subtitle: [formatPropertyTypeLabel(property.property_type), property.size_text?.trim()]
        .filter(Boolean)
        .join(" · "),
      icon: getPropertyTypeConfig(property.property_type).icon,
    })),
    none: problem
      ? { text: problem, icon: "house" }
      : { text: "No properties yet", subtitle: "Add properties under Real Estate.", icon: "house" },
  };
}

export function propertyIdsFromLinks(links: readonly PropertyLink[]): number[] {
  // Sorts a copy, so the caller's links keep their order. Property 7 at 1 and property 4 at 0 give
  // [4, 7].
  return links
    .toSorted((a, b) => a.display_order - b.display_order)
    .map(({ property_id }) => property_id);
}

export function propertyLinksFromIds(ids: readonly number[]): PropertyLink[] {
  // The place in the array becomes the order: [4, 7] gives 4 at 0 and 7 at 1, whatever numbers
  // they had before.
  return ids.map((property_id, display_order) => ({ property_id, display_order }));
}

/** In the order of the links; what isn't among the properties is left out. */
export function linkedPropertyNames(
  links: readonly PropertyLink[],
  properties: readonly PropertyEntry[],
): string[] {
  // An empty array vanishes in flatMap, so a property that isn't found, or whose name is blank,
  // leaves no gap.
  return propertyIdsFromLinks(links).flatMap(
    (id) =>
      properties.find(({ property }) => property.id === id)?.property.display_name.trim() || [],
  );
}
