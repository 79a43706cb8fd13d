/** What the pages of property, gold and silver and vehicles work out alike, each over its own types. */
import type { BarSegment } from "../shell/charts/shares";

export interface Valued {
  current_value: number | null;
}

export function sumCurrentValue(items: readonly Valued[]): number {
  return items.reduce((sum, { current_value }) => sum + (current_value ?? 0), 0);
}

/** What the items of each type are worth together. */
export function segmentsByType<Item extends Valued, Type extends string>(
  items: readonly Item[],
  types: readonly Type[],
  typeOf: (item: Item) => string,
  labelOf: (type: Type) => string,
): BarSegment[] {
  return types.map((type) => ({
    id: type,
    label: labelOf(type),
    value: sumCurrentValue(items.filter((item) => typeOf(item) === type)),
  }));
}

/** An older record can have a type that nobody knows any more; then its own word is shown. */
export function typeLabel(
  labels: { readonly [type: string]: string },
  type: string | null | undefined,
): string {
  const word = type?.trim() ?? "";
  return Object.hasOwn(labels, word) ? labels[word]! : word || "—";
}
