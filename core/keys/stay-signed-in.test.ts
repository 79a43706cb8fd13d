import { expect, test } from "vitest";
import { ManualClock } from "../platform/clock";
import { useTestPlatform } from "../platform/test-platform";
import { SessionManager } from "./session";
import { staySignedInDuring } from "./stay-signed-in";

test("the idle limit begins when the work has ended, but a sleeping laptop still locks", async () => {
  const clock = new ManualClock();
  let asleepMs = 0;
  useTestPlatform({ clock: { ...methodsOf(clock), now: () => clock.now() + asleepMs } });
  const session = SessionManager.getInstance();
  session.setSessionTimeout(5);
  session.createSession();

  await clock.advance(4500);
  await staySignedInDuring(() => clock.advance(20_000));
  await clock.advance(4500);
  expect(session.isSessionActive()).toBe(true);
  await clock.advance(1000);
  expect(session.isSessionActive()).toBe(false);

  session.createSession();
  await staySignedInDuring(async () => {
    asleepMs = 60_000;
    await clock.advance(20_000);
  });
  expect(session.isSessionActive()).toBe(false);
  session.clearSession();
});

function methodsOf(clock: ManualClock) {
  return {
    after: clock.after.bind(clock),
    every: clock.every.bind(clock),
    sleep: clock.sleep.bind(clock),
    computed: clock.computed.bind(clock),
  };
}
