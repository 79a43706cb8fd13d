/** What every screen needs that signs in with an account: the attempt, its countdown and its end. */
import { useEffect, useState } from "react";
import { beginSignIn, type CalledOff, type SignInAttempt } from "./attempt";
import { useOAuthTimeout } from "./countdown";

export const SIGN_IN_CANCELED = "Sign-in canceled.";

export function useBrowserSignIn() {
  const countdown = useOAuthTimeout();
  const [isSigningIn, setSigningIn] = useState(false);
  const [attempt, setAttempt] = useState<SignInAttempt<object> | null>(null);

  const callOff = (how: CalledOff) => {
    setAttempt(null);
    return attempt?.cancel(how);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the time is up
  useEffect(() => {
    if (countdown.isTimeUp) callOff("timeout");
  }, [countdown.isTimeUp]);

  /** Answers how it was called off, if it was. */
  const signIn = async <Answer extends object>(
    provider: string,
    request: (cancellationId: string) => Promise<Answer>,
  ): Promise<Answer | CalledOff> => {
    setSigningIn(true);
    try {
      await countdown.start();
      const attempt = beginSignIn(provider, request);
      setAttempt(attempt);
      return await attempt.outcome;
    } finally {
      countdown.stop();
      setSigningIn(false);
      setAttempt(null);
    }
  };

  const secondsLeft = countdown.isActive ? countdown.remainingSeconds : null;
  return {
    isSigningIn,
    secondsLeft,
    /** The words on the button while the browser has the turn. */
    progress: secondsLeft === null ? "Signing in…" : `Signing in… (${secondsLeft}s)`,
    /** Absent once asked: the core has one say about each attempt. */
    cancel: attempt ? () => callOff("cancelled") : undefined,
    signIn,
  };
}
