/** The shares that a total is made of, as a bar shows them. */
export interface BarSegment {
  id: string;
  label: string;
  /** Rupees. */
  value: number;
}

export interface DrawnSegment extends BarSegment {
  sharePercent: number;
}

/** Only what has a value is drawn. Without a total of its own the bar is the whole. */
export function sharesOf(segments: readonly BarSegment[], totalValue?: number): DrawnSegment[] {
  const drawn = segments.filter(({ value }) => value > 0);
  const total = totalValue ?? drawn.reduce((sum, { value }) => sum + value, 0);
  if (total <= 0) return [];
  return drawn.map((segment) => ({ ...segment, sharePercent: (segment.value / total) * 100 }));
}

export const formatShare = (percent: number) => `${percent.toFixed(1)}%`;
