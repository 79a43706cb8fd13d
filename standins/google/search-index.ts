/**
 * Drive's search by name: it finds a new file only some time after it was made, and lists a deleted one
 * a while longer. By its id, and in a list of everything, each file is there at once.
 */
import { seededRandom } from "../random-numbers";
import type { DriveSpace, StoredFile } from "./drive-space";

interface Removal {
  file: StoredFile;
  listedUntil: number;
}

export class SearchIndex {
  private readonly foundFrom = new Map<string, number>();
  private readonly removals = new Map<DriveSpace, Removal[]>();
  private nextDelay = () => 0;

  constructor(private readonly now: () => number) {}

  /** Every delay is so long, or with a seed, up to so long. What happened before has been noticed. */
  delay(ms: number, seed?: number): void {
    const random = seed === undefined ? () => 1 : seededRandom(seed * 2654435761);
    this.nextDelay = () => random() * ms;
    this.foundFrom.clear();
    this.removals.clear();
  }

  fileMade({ id }: StoredFile): void {
    this.foundFrom.set(id, this.now() + this.nextDelay());
  }

  fileRemoved(space: DriveSpace, file: StoredFile): void {
    const removal = { file, listedUntil: this.now() + this.nextDelay() };
    this.removals.set(space, [...(this.removals.get(space) ?? []), removal]);
  }

  /** The space as the search knows it. */
  filesOf(space: DriveSpace): StoredFile[] {
    const now = this.now();
    const isFound = ({ id }: StoredFile) => (this.foundFrom.get(id) ?? 0) <= now;
    const removed = (this.removals.get(space) ?? []).filter(({ listedUntil }) => listedUntil > now);
    return [...space.files.values(), ...removed.map(({ file }) => file)].filter(isFound);
  }
}
