/** Version numbers by the rules of Semantic Versioning. */

interface Version {
  numbers: number[];
  /** The parts of "beta.1"; none for a finished version. */
  labels: string[];
}

const VERSION = /^(\d+)\.(\d+)\.(\d+)(?:-([\da-z-]+(?:\.[\da-z-]+)*))?(?:\+[\da-z.-]+)?$/i;
const NUMBER = /^\d+$/;

function parse(text: string): Version | null {
  const [, major, minor, patch, labels] = VERSION.exec(text) ?? [];
  if (!major) return null;
  return { numbers: [major, minor, patch].map(Number), labels: labels?.split(".") ?? [] };
}

export function isPreRelease(version: string): boolean {
  return (parse(version)?.labels.length ?? 0) > 0;
}

/** False as well when either isn't a version at all. */
export function isNewer(version: string, than: string): boolean {
  const [one, other] = [parse(version), parse(than)];
  return one !== null && other !== null && compare(one, other) > 0;
}

function compare(one: Version, other: Version): number {
  for (const [place, number] of one.numbers.entries()) {
    const difference = number - (other.numbers[place] as number);
    if (difference !== 0) return difference;
  }
  // A finished version comes after all that led up to it.
  if (one.labels.length === 0 || other.labels.length === 0)
    return other.labels.length - one.labels.length;
  for (const [place, label] of one.labels.entries()) {
    const otherLabel = other.labels[place];
    if (otherLabel === undefined) return 1;
    if (label !== otherLabel) return compareLabels(label, otherLabel);
  }
  return one.labels.length - other.labels.length;
}

function compareLabels(one: string, other: string): number {
  const [isNumber, isOtherNumber] = [NUMBER.test(one), NUMBER.test(other)];
  if (isNumber && isOtherNumber) return Number(one) - Number(other);
  if (isNumber !== isOtherNumber) return isNumber ? -1 : 1;
  return one < other ? -1 : 1;
}
