/**
 * How long one backup run may be busy with documents, on all its drives together. A scan can take an
 * hour on a slow line, and what is typed meanwhile goes up only with the next run.
 */
import { atSessionMoment } from "../../../notices/session-moments";
import { platform } from "../../../platform/platform";

const LONGEST_MS = 300_000;

export class DocumentTime {
  private readonly end = new AbortController();
  /** Resolves when no more time is left. */
  readonly isUp: Promise<null>;
  private readonly forget: (() => void)[];
  private hasBegun = false;

  /** Without `until` the time begins with the first document. */
  constructor(private readonly until?: number) {
    this.isUp = new Promise((resolve) => {
      this.signal.addEventListener("abort", () => resolve(null), { once: true });
    });
    // Whoever signs out waits for the vault alone.
    this.forget = [atSessionMoment("signing-out", () => this.end.abort())];
  }

  get signal(): AbortSignal {
    return this.end.signal;
  }

  begin(): void {
    if (this.hasBegun) return;
    this.hasBegun = true;
    const { clock } = platform();
    const rest = this.until === undefined ? LONGEST_MS : this.until - clock.now();
    if (rest <= 0) this.end.abort();
    else this.forget.push(clock.after(rest, () => this.end.abort()));
  }

  /** The run is over. */
  close(): void {
    for (const forget of this.forget) forget();
  }
}
