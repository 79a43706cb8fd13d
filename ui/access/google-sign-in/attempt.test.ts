/*
 * Checks how a browser sign-in and a request to cancel it settle when they overlap. `later` makes
 * promises that a test ends by hand, and `begin` starts an attempt with one for the sign-in and
 * one for the core's verdict. The order in which a test ends the two is what it examines.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { beginSignIn } from "./attempt";

afterEach(() => vi.unstubAllGlobals());

/**
 * Compared with `toBe`, so an attempt has to hand on this very object, not a copy.
 */
const ANSWER = { success: true, email: "asha@example.com" };

/** An answer that comes when the test says so. */
function later<Answer>() {
  // The `!` holds because a promise runs its executor at once, so both functions are assigned
  // before `later` returns.
  let resolve!: (answer: Answer) => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<Answer>((...ends) => {
    [resolve, reject] = ends;
  });
  return { promise, resolve, reject };
}

/** A sign-in and the request to cancel it, each of which ends when the test says so. */
function begin() {
  const signIn = later<typeof ANSWER>();
  const cancelled = later<{ success: boolean }>();
  const cancelOAuthFlow = vi.fn(
    (_: { provider: string; cancellationId: string }) => cancelled.promise,
  );
  vi.stubGlobal("zelvanti", { api: { email: { cancelOAuthFlow } } });
  let cancellationId = "";
  const attempt = beginSignIn("Gmail", (id) => {
    cancellationId = id;
    return signIn.promise;
  });
  // `beginSignIn` calls the request before it returns, so the id is already filled in when it is
  // copied into this object.
  return { signIn, cancelled, cancelOAuthFlow, attempt, cancellationId };
}

describe("a sign-in in the browser", () => {
  it("ends with its own answer, or fails with its own failure", async () => {
    const one = begin();
    one.signIn.resolve(ANSWER);
    expect(await one.attempt.outcome).toBe(ANSWER);
    const other = begin();
    other.signIn.reject(new Error("The core is gone"));
    await expect(other.attempt.outcome).rejects.toThrow("The core is gone");
  });

  it("is called off when the core says so, and the late answer counts no more", async () => {
    const { signIn, cancelled, attempt } = begin();
    // Not awaited, because the core's verdict is still open and the wait would never end. The
    // second call joins the first, so "timeout" stands and "cancelled" is dropped.
    attempt.cancel("timeout");
    attempt.cancel("cancelled");
    cancelled.resolve({ success: true });
    expect(await attempt.outcome).toBe("timeout");
    // The outcome has settled by now, and a promise settles only once.
    signIn.resolve(ANSWER);
    expect(await attempt.outcome).toBe("timeout");
  });

  it.each([
    ["it was in time", { success: true }, "cancelled"],
    ["it was too late", { success: false }, ANSWER],
    ["nobody can say", new Error("No answer"), "cancelled"],
  ])("holds an answer back until the core has said whether %s", async (_, verdict, outcome) => {
    const { signIn, cancelled, attempt } = begin();
    attempt.cancel("cancelled");
    signIn.resolve(ANSWER);
    // Promise callbacks run before a timer of 5 milliseconds, so an answer that wasn't held back
    // would win this race. The third argument of `setTimeout` is what `go` receives.
    const early = await Promise.race([
      attempt.outcome,
      new Promise((go) => setTimeout(go, 5, "held")),
    ]);
    expect(early).toBe("held");
    // Keeps the output quiet in the row where the cancel request rejects and the failure is
    // logged.
    vi.spyOn(console, "error").mockReturnValue();
    if (verdict instanceof Error) cancelled.reject(verdict);
    else cancelled.resolve(verdict);
    expect(await attempt.outcome).toBe(outcome);
  });

  it("goes on after a refused cancel, which is asked for only once", async () => {
    const { signIn, cancelled, cancelOAuthFlow, attempt, cancellationId } = begin();
    cancelled.resolve({ success: false });
    await attempt.cancel("cancelled");
    await attempt.cancel("cancelled");
    // One call for two presses, with "Gmail" sent in lower case.
    expect(cancelOAuthFlow.mock.calls).toEqual([[{ provider: "gmail", cancellationId }]]);
    signIn.resolve(ANSWER);
    expect(await attempt.outcome).toBe(ANSWER);
  });
});
