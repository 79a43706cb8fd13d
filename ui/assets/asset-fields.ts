/** What the dialogs of property, vehicles, gold and silver and other assets have in common. */
interface Examples {
  name: string;
  purchaseValue: string;
  currentValue: string;
}

/** The examples in empty fields can depend on what the asset is. */
export function assetFields<Values>(examplesOf: (draft: Values) => Examples) {
  return {
    name: {
      kind: "text",
      column: "display_name",
      label: "Display name",
      placeholder: (draft: Values) => examplesOf(draft).name,
      required: "Please enter a display name.",
    },
    currentValue: {
      kind: "amount",
      column: "current_value",
      label: "Current value",
      placeholder: (draft: Values) => examplesOf(draft).currentValue,
    },
    purchaseValue: {
      kind: "amount",
      column: "purchase_value",
      label: "Purchase value",
      placeholder: (draft: Values) => examplesOf(draft).purchaseValue,
    },
    purchaseDate: { kind: "date", column: "purchase_date", label: "Purchase date" },
    owners: {
      kind: "members",
      picked: "owners",
      label: "Owners",
      placeholder: "Select family members",
      required: "Please select at least one owner.",
    },
  } as const;
}

export const ASSET_BUTTONS = { add: "Add", edit: "Save" };

/** For all but property. Whether it is a number is checked later. */
export function missingValue({ current_value }: { current_value: string }): string | undefined {
  return current_value.trim() ? undefined : "Please enter the current estimated value.";
}
