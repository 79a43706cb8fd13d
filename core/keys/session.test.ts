import { expect, test } from "vitest";
import { ManualClock } from "../platform/clock";
import { useTestPlatform } from "../platform/test-platform";
import { SessionManager } from "./session";

test("an idle session ends in time, also when the clock is set back meanwhile", async () => {
  let shift = 0;
  const clock = new ManualClock();
  const now = clock.now.bind(clock);
  clock.now = () => now() + shift;
  useTestPlatform({ clock });
  const session = SessionManager.getInstance();
  session.createSession();
  await clock.advance(599_000);
  expect(session.checkSessionTimeout()).toBe(false);

  shift = -5 * 3600_000;
  expect(session.checkSessionTimeout()).toBe(false);
  await clock.advance(600_000);
  expect(session.checkSessionTimeout()).toBe(true);
});
