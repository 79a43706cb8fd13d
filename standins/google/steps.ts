/**
 * Trouble on purpose: requests to Google can be refused, dropped, delayed, or held before and after
 * a write, so that a test decides in which order two computers come through.
 */

export type Operation =
  | "token"
  | "refresh"
  | "userinfo"
  | "list"
  | "get"
  | "download"
  | "create"
  | "update"
  | "delete"
  | "about";

/** One request on its way through Google; `name` is the file's, where there is one. */
export interface Step {
  operation: Operation;
  email: string | null;
  name: string | null;
}

/** Which steps are meant; what is left out matches all, and "write" is create, update and delete. */
export interface Which {
  operation?: Operation | "write";
  email?: string;
  name?: string;
}

export interface Trouble extends Which {
  /** Answers this HTTP status, with `reason` as Google words it ("rateLimitExceeded", "invalid_grant"). */
  status?: number;
  reason?: string;
  /** Cuts the connection instead of an answer. */
  drop?: boolean;
  /** Waits first; alone it only makes the answer late. */
  delayMs?: number;
  /** The request takes effect all the same: only its answer is lost. */
  landed?: boolean;
  /** Cuts the connection of an upload or a download after so many of its bytes. */
  cutAfterBytes?: number;
  /** How many requests meet it, 1 unless given. */
  times?: number | "always";
}

/** One request that reached Google, and how it ended. */
export interface SeenRequest extends Step {
  status: number | "dropped";
}

/** An answer that Google gives instead of doing what was asked. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly reason: string,
    message = reason,
  ) {
    super(message);
  }
}

/** The connection ends without an answer. */
export class Dropped extends Error {}

type Moment = "before" | "after";

interface Hold {
  which: Which;
  when: Moment;
  arrived: Step | null;
  onArrival: ((step: Step) => void)[];
  release: () => void;
  released: Promise<void>;
}

export class Steps {
  /** Everything that reached Google, in the order in which it ended. */
  seen: SeenRequest[] = [];
  private troubles: Trouble[] = [];
  private readonly holds = new Map<string, Hold>();
  private holdCount = 0;

  /** One whole request: trouble on the way in, the work itself, trouble on the way out. */
  async through<T>(step: Step, work: () => T): Promise<T> {
    await this.begin(step);
    return this.land(step, work);
  }

  /** A request arrives; it may be refused before anything happens. */
  begin(step: Step): Promise<void> {
    return this.noting(step, () => this.meet(step, false));
  }

  /** A request takes effect, with a hold before and after; its answer may still be lost. */
  async land<T>(step: Step, work: () => T): Promise<T> {
    await this.pass(step, "before");
    const value = await this.noting(step, async () => {
      const done = work();
      await this.pass(step, "after");
      await this.meet(step, true);
      return done;
    });
    this.seen.push({ ...step, status: 200 });
    return value;
  }

  addTrouble(trouble: Trouble): void {
    this.troubles.push({ times: 1, ...trouble });
  }

  /** After how many bytes the connection of this transfer is to be cut. */
  cutOf(step: Step): number {
    return (
      this.take(step, (trouble) => trouble.cutAfterBytes !== undefined)?.cutAfterBytes ?? Infinity
    );
  }

  /** Holds the next matching step back; it waits until it is let go. */
  hold(which: Which, when: Moment): string {
    let release = () => {};
    const released = new Promise<void>((resolve) => {
      release = resolve;
    });
    const id = `hold-${++this.holdCount}`;
    this.holds.set(id, { which, when, arrived: null, onArrival: [], release, released });
    return id;
  }

  arrival(id: string): Promise<Step> {
    const hold = this.find(id);
    if (hold.arrived) return Promise.resolve(hold.arrived);
    return new Promise((resolve) => hold.onArrival.push(resolve));
  }

  letGo(id: string): void {
    this.find(id).release();
    this.holds.delete(id);
  }

  clear(): void {
    this.troubles = [];
    for (const id of [...this.holds.keys()]) this.letGo(id);
  }

  private async meet(step: Step, landed: boolean): Promise<void> {
    const trouble = this.take(
      step,
      (each) => Boolean(each.landed) === landed && each.cutAfterBytes === undefined,
    );
    if (trouble?.delayMs) await new Promise((resolve) => setTimeout(resolve, trouble.delayMs));
    if (trouble?.drop) throw new Dropped();
    if (trouble?.status) throw new Refusal(trouble.status, trouble.reason ?? "backendError");
  }

  /** The trouble that this step meets now, if any; it is used up by being met. */
  private take(step: Step, fits: (trouble: Trouble) => boolean): Trouble | undefined {
    const trouble = this.troubles.find((each) => fits(each) && matches(each, step));
    if (trouble && typeof trouble.times === "number" && --trouble.times <= 0)
      this.troubles = this.troubles.filter((each) => each !== trouble);
    return trouble;
  }

  private async pass(step: Step, when: Moment): Promise<void> {
    for (const hold of this.holds.values()) {
      if (hold.arrived || hold.when !== when || !matches(hold.which, step)) continue;
      hold.arrived = step;
      for (const tell of hold.onArrival) tell(step);
      await hold.released;
    }
  }

  private async noting<T>(step: Step, work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      const status = error instanceof Refusal ? error.status : "dropped";
      this.seen.push({ ...step, status });
      throw error;
    }
  }

  private find(id: string): Hold {
    const hold = this.holds.get(id);
    if (!hold) throw new Error(`Nothing is held as ${id}`);
    return hold;
  }
}

const WRITES: Operation[] = ["create", "update", "delete"];

function matches(which: Which, step: Step): boolean {
  const operationFits =
    which.operation === "write"
      ? WRITES.includes(step.operation)
      : !which.operation || which.operation === step.operation;
  return (
    operationFits &&
    (!which.email || which.email === step.email) &&
    (!which.name || which.name === step.name)
  );
}
