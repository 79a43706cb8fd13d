/** One log file that keeps a few archives of itself, so that logs never fill the disk. */
import { appendFileSync, closeSync, existsSync, fstatSync, mkdirSync, openSync } from "node:fs";
import { dirname, format, parse } from "node:path";
import { rename } from "../platform/rename.mjs";

const MAXIMUM_SIZE = 5_242_880;

export class LogFile {
  maximumSize = Number.POSITIVE_INFINITY;
  archive: () => void = () => {};
  private descriptor: number | null = null;
  private size = 0;

  constructor(readonly path: string) {}

  /** Hands the line to the system at once: the last lines before a crash are the ones that matter. */
  append(line: string): void {
    if (this.size > this.maximumSize) this.startAnew();
    this.descriptor ??= this.open();
    appendFileSync(this.descriptor, line);
    this.size += Buffer.byteLength(line);
  }

  close(): void {
    if (this.descriptor !== null) closeSync(this.descriptor);
    this.descriptor = null;
  }

  private open(): number {
    mkdirSync(dirname(this.path), { recursive: true });
    const descriptor = openSync(this.path, "a");
    this.size = fstatSync(descriptor).size;
    return descriptor;
  }

  private startAnew(): void {
    this.close();
    try {
      this.archive();
    } catch {
      // The file goes on growing, and the next try comes when it has grown as much again.
      this.descriptor = this.open();
      this.size = 0;
    }
  }
}

/** Lets a log start anew once it is full, with `keep` archives beside it: 1 is the newest. */
export function configureLogRotation(file: LogFile, keep: number): void {
  file.maximumSize = MAXIMUM_SIZE;
  file.archive = () => {
    // Archives move up only as far as the first gap, so a step that failed half-way loses nothing
    // when it is tried again. Without a gap the oldest one is replaced.
    let free = 1;
    while (free < keep && existsSync(archivePath(file.path, free))) free++;
    for (let number = free; number > 1; number--) {
      rename(archivePath(file.path, number - 1), archivePath(file.path, number));
    }
    rename(file.path, archivePath(file.path, 1));
  };
}

function archivePath(path: string, number: number): string {
  const { dir, name, ext } = parse(path);
  return format({ dir, name: `${name}.${number}`, ext });
}
