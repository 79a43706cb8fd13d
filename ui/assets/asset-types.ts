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

const MOST_SHARES = 8;

/** One for each asset; the smallest of many have one together. */
export function segmentsOf(
  assets: readonly { id: number; display_name: string; current_value: number }[],
): BarSegment[] {
  const shares = assets
    .filter(({ current_value }) => current_value > 0)
    .map(({ id, display_name, current_value }) => ({
      id: String(id),
      label: display_name.trim() || "Unnamed",
      value: current_value,
    }));
  if (shares.length <= MOST_SHARES) return shares;
  const smallest = shares.toSorted((a, b) => b.value - a.value).slice(MOST_SHARES - 1);
  const value = smallest.reduce((sum, share) => sum + share.value, 0);
  return [
    ...shares.filter((share) => !smallest.includes(share)),
    { id: "others", label: `${smallest.length} others`, value },
  ];
}

/** An older record can have a type that nobody knows any more; then its own word is shown. */
export function typeLabel(
  labels: { readonly [type: string]: string },
  type: string | null | undefined,
): string {
  const word = type?.trim() ?? "";
  return Object.hasOwn(labels, word) ? labels[word]! : word || "—";
}
