/**
 * Holds the vehicle policy types to choose from and turns a stored type into its label for
 * reading.
 */
export const VEHICLE_POLICY_TYPE_OPTIONS = [
  { value: "", label: "Not specified" },
  { value: "comprehensive", label: "Comprehensive" },
  { value: "third_party", label: "Third party" },
];

/** "—" when nobody said it. */
export function formatVehiclePolicyType(type: string | null): string {
  const word = type?.trim();
  if (!word) return "—";
  // " third_party " becomes "Third party"; a word outside the list is shown trimmed.
  return VEHICLE_POLICY_TYPE_OPTIONS.find(({ value }) => value === word)?.label ?? word;
}
