/** The present moment, by a clock that tests and demonstrations may set to another day. */
import { platform } from "./platform";

export function now(): Date {
  return new Date(platform().clock.now());
}

/** As records and files keep it: "2025-04-10T04:30:00.000Z". */
export function isoNow(): string {
  return now().toISOString();
}
