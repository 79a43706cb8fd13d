/** Lets tests see what the pages do when a request fails, is refused, or is answered late. */
import { eachOperation } from "../../common/bridge/operations";
import type { AppWindow } from "../platform/platform";
import { pushTo } from "./pushes";

export interface Trouble {
  operation: string;
  /**
   * "fail" does nothing and answers `answer`, or rejects without one; "refuse" does what a read-only
   * vault does; "delay" does the work and keeps its answer back until the trouble is lifted.
   */
  kind: "fail" | "refuse" | "delay";
  answer?: unknown;
  /** How many requests run into it; all until it is lifted, unless given. */
  times?: number;
}

interface Placed {
  trouble: Trouble;
  left: number;
  met: Signal;
  lifted: Signal;
}

export class RequestTrouble {
  private readonly placed: Placed[] = [];

  /** Answers the number by which it is known. */
  place(trouble: Trouble): number {
    const { operation, kind, times = Number.POSITIVE_INFINITY } = trouble;
    const wanted = kindOf(operation);
    if (!wanted) throw new Error(`There is no operation ${operation}`);
    if (kind === "refuse" && wanted !== "changes")
      throw new Error(`${operation} is no change, so it is never refused`);
    return this.placed.push({ trouble, left: times, met: signal(), lifted: signal() }) - 1;
  }

  /** Resolves once a request has run into it. */
  met(number: number): Promise<void> {
    return this.find(number).met.given;
  }

  lift(number: number): void {
    const placed = this.find(number);
    placed.left = 0;
    placed.lifted.give();
  }

  async meet(operation: string, from: AppWindow | null, run: () => unknown): Promise<unknown> {
    const placed = this.placed.find(
      ({ trouble, left }) => trouble.operation === operation && left > 0,
    );
    if (!placed) return run();
    const { trouble, met, lifted } = placed;
    placed.left--;
    if (trouble.kind === "delay") {
      const answer = await run();
      met.give();
      await lifted.given;
      return answer;
    }
    met.give();
    if (trouble.kind === "refuse") {
      pushTo(from, "write-blocked", {});
      return { blocked: true };
    }
    if ("answer" in trouble) return trouble.answer;
    throw new Error("Failed on purpose");
  }

  private find(number: number): Placed {
    const placed = this.placed[number];
    if (!placed) throw new Error(`There is no trouble ${number}`);
    return placed;
  }
}

function kindOf(name: string): string | undefined {
  let kind: string | undefined;
  eachOperation((each, operation) => {
    if (each === name) kind = operation.kind;
  });
  return kind;
}

interface Signal {
  given: Promise<void>;
  give(): void;
}

function signal(): Signal {
  let give = () => {};
  const given = new Promise<void>((resolve) => {
    give = resolve;
  });
  return { given, give };
}
