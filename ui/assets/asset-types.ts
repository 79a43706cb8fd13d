/** What the pages of property, gold and silver and vehicles work out alike, each over its own types. */

interface Valued {
  current_value: number | null;
}

export function sumCurrentValue(items: readonly Valued[]): number {
  return items.reduce((sum, { current_value }) => sum + (current_value ?? 0), 0);
}

export interface TypeShare<Type extends string> {
  type: Type;
  amount: number;
  /** Of all items, also of those whose type isn't listed. */
  percentage: number;
}

/** Nothing for types without value. */
export function breakdownCurrentValue<Item extends Valued, Type extends string>(
  items: readonly Item[],
  types: readonly Type[],
  typeOf: (item: Item) => string,
): TypeShare<Type>[] {
  const total = sumCurrentValue(items);
  if (total <= 0) return [];
  return types
    .map((type) => {
      const amount = sumCurrentValue(items.filter((item) => typeOf(item) === type));
      return { type, amount, percentage: (amount / total) * 100 };
    })
    .filter(({ amount }) => amount !== 0);
}

/** An older record can have a type that nobody knows any more; then its own word is shown. */
export function typeLabel(
  labels: { readonly [type: string]: string },
  type: string | null | undefined,
): string {
  const word = type?.trim() ?? "";
  return Object.hasOwn(labels, word) ? labels[word]! : word || "—";
}
