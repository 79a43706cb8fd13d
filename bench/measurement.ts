/** A measurement is a ratio against a floor measured in the same run, so it means the same everywhere. */
export interface Measurement {
  name: string;
  ratio: number;
  /** The ratio that it should not exceed. */
  aim: number;
}

/** The middle of several runs, which one slow moment doesn't move. */
export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}
