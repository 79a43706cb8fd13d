/*
 * Drives `Countdown` with fake timers and a mocked time limit of 3 seconds, and reads the last
 * state that it reported.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Countdown, type CountdownState } from "./countdown";

let state: CountdownState | undefined;
const getOAuthTimeout = vi.fn();

beforeEach(() => {
  // Has to come before a countdown starts, or its interval would run on the real clock.
  vi.useFakeTimers();
  vi.stubGlobal("zelvanti", { api: { email: { getOAuthTimeout } } });
  getOAuthTimeout.mockReset().mockResolvedValue({ timeoutSeconds: 3 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const seconds = (count: number) => vi.advanceTimersByTime(count * 1000);
const newCountdown = () =>
  new Countdown((next) => {
    state = next;
  });

it("counts down to the end of its time", async () => {
  const countdown = newCountdown();
  // The wait for the time limit needs only promises, so it ends without moving the fake clock.
  await countdown.start();
  expect(state).toEqual({ remainingSeconds: 3, isActive: true });
  seconds(2);
  // A second start while it runs changes nothing: 3 minus 2 leaves 1, where a restart would show
  // 3.
  await countdown.start();
  expect(state).toEqual({ remainingSeconds: 1, isActive: true });
  seconds(1);
  expect(state).toEqual({ remainingSeconds: 0, isActive: false });
  seconds(5);
  expect(state).toEqual({ remainingSeconds: 0, isActive: false });
});

it("a stopped one isn't taken for one whose time is up", async () => {
  const countdown = newCountdown();
  await countdown.start();
  countdown.stop();
  seconds(5);
  // Null, not 0, since 0 is what `isTimeUp` looks for.
  expect(state).toEqual({ remainingSeconds: null, isActive: false });
});

it("asks for its time once, and takes two minutes when nobody says", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  getOAuthTimeout.mockRejectedValue(new Error("No answer"));
  const countdown = newCountdown();
  await countdown.start();
  expect(state?.remainingSeconds).toBe(120);
  // Stopped first, as a running countdown would return before it came to the time limit. The
  // fallback of 120 is kept like a real answer, so the second start doesn't ask again.
  countdown.stop();
  await countdown.start();
  expect(getOAuthTimeout).toHaveBeenCalledTimes(1);
});
