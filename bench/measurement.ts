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

const ROUNDS = 12;

/**
 * Medians of several rounds, each side going first in turn: the second clears up after the first. What
 * `prepare` does before each piece of work doesn't count.
 */
export async function compare(
  ours: () => Promise<void>,
  floor: () => Promise<void>,
  prepare: () => unknown = () => {},
): Promise<number> {
  const sides = [
    { work: ours, times: [] as number[] },
    { work: floor, times: [] as number[] },
  ] as const;
  for (let round = 0; round < ROUNDS; round++) {
    const order = round % 2 ? sides : sides.toReversed();
    for (const { work, times } of order) {
      await prepare();
      times.push(await time(work));
    }
  }
  return median(sides[0].times) / median(sides[1].times);
}

async function time(work: () => Promise<void>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
