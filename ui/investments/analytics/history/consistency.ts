/** How steadily a family invests: in how many months of a period it did. */

/** Whole percent. */
export function getConsistencyPercent(months: number, window: number): number {
  return window > 0 ? Math.round((months / window) * 100) : 0;
}

export function getConsistencyLabel(months: number, window: number): string {
  if (window <= 0 || months === 0) return "No activity";
  const ofTwelve = (months / window) * 12;
  if (ofTwelve >= 10) return "Very consistent";
  if (ofTwelve >= 7) return "Fairly consistent";
  return ofTwelve >= 4 ? "Irregular" : "Rarely invested";
}

/** Its steps aren't those of the label. */
export function consistencyTone(percent: number): "success" | "warning" | "error" {
  if (percent >= 75) return "success";
  return percent >= 50 ? "warning" : "error";
}
