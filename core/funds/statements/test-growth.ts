/** For tests of what must stay quick however large its input is. */

const PARTS = 100;

/**
 * How much longer one large piece of work takes than a hundred that have a hundredth of its size:
 * about 1 when the time grows with the size, up to 100 when it grows with its square. Only the
 * processor's time for this process counts, so a busy machine slows neither.
 */
export function growthOf(size: number, work: (size: number) => void): number {
  const inParts = processorTime(() => {
    for (let part = 0; part < PARTS; part++) work(size / PARTS);
  });
  return processorTime(() => work(size)) / inParts;
}

function processorTime(work: () => void): number {
  const before = process.cpuUsage();
  work();
  const spent = process.cpuUsage(before);
  return spent.user + spent.system;
}
