/** The real clock, one that is set to another day, and one that stands still until a test moves it. */
import type { Clock } from "./platform";

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
  every(ms, run) {
    const timer = setInterval(run, ms);
    return () => clearInterval(timer);
  },
  sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
  computed() {
    const { user, system } = process.cpuUsage();
    return (user + system) / 1000;
  },
};

/** Runs as fast as the real one, on another day. */
export function clockAhead(ms: number): Clock {
  return ms === 0 ? systemClock : { ...systemClock, now: () => Date.now() + ms };
}

interface Appointment {
  at: number;
  every: number | null;
  run: () => void;
}

/** A clock that a test moves on by hand; due timers run in the order of their times. */
export class ManualClock implements Clock {
  private readonly appointments = new Set<Appointment>();

  constructor(private time = Date.parse("2025-01-02T03:04:05.678Z")) {}

  now(): number {
    return this.time;
  }

  after(ms: number, run: () => void): () => void {
    return this.book({ at: this.time + ms, every: null, run });
  }

  every(ms: number, run: () => void): () => void {
    return this.book({ at: this.time + ms, every: ms, run });
  }

  sleep(ms: number): Promise<void> {
    return new Promise((resolve) => this.after(ms, resolve));
  }

  computed(): number {
    return this.time;
  }

  /** Moves the time on and lets everything that was awaited on the way settle. */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms;
    for (;;) {
      await settle();
      const next = [...this.appointments]
        .filter((appointment) => appointment.at <= end)
        .sort((a, b) => a.at - b.at)[0];
      if (!next) break;
      this.time = Math.max(this.time, next.at);
      if (next.every === null) this.appointments.delete(next);
      else next.at += next.every;
      next.run();
    }
    this.time = end;
    await settle();
  }

  private book(appointment: Appointment): () => void {
    this.appointments.add(appointment);
    return () => this.appointments.delete(appointment);
  }
}

/** Lets pending promise callbacks and finished input and output run. */
async function settle(): Promise<void> {
  for (let turn = 0; turn < 5; turn++) await new Promise((resolve) => setImmediate(resolve));
}
