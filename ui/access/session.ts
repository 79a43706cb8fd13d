/**
 * The window's half of the session. The core decides when it has idled out; the window tells it that
 * somebody is there, and asks.
 */
import { useEffect, useEffectEvent } from "react";
import { APP_CONFIG } from "../shell/app-config";
import { logger } from "../shell/bridge/logger";
import { securityService } from "./security-service";

/** The user said so, nobody was there, or newer data from another device has been taken in. */
export type LogoutReason = "manual" | "timeout" | "cloud_update";

export type Logout = (reason?: LogoutReason) => Promise<void>;

const SIGNS_OF_LIFE = [
  "mousedown",
  "mousemove",
  // "keypress" comes neither with a key that types no letter nor while Hindi is spelled in Latin ones.
  "keydown",
  "scroll",
  "touchstart",
  "click",
  "focus",
];

/** A moving mouse fires dozens of events a second; the core needs to hear of one. */
const REPORT_INTERVAL_MS = 1000;

interface SessionTimeoutOptions {
  trackActivity?: boolean;
  isOnboardingComplete?: boolean;
  onTimeout?: () => void | Promise<void>;
  checkInterval?: number;
}

export function useSessionTimeout({
  trackActivity = false,
  isOnboardingComplete = false,
  onTimeout,
  checkInterval = APP_CONFIG.SESSION_TIMEOUT.CHECK_INTERVAL_MS,
}: SessionTimeoutOptions) {
  const checkTimeout = useEffectEvent(async () => {
    try {
      // The core ends the session by itself when a window that hung has let the time limit pass.
      const isOver = (await securityService.checkTimeout()) || !(await securityService.checkAuth());
      if (!isOver || !onTimeout) return;
      logger.info("Session timed out — handing off to logout handler");
      await onTimeout();
    } catch (error) {
      logger.error("Failed to check timeout:", error);
    }
  });

  useEffect(() => {
    if (!trackActivity) return;
    const report = atMostEvery(REPORT_INTERVAL_MS, () => updateActivity(isOnboardingComplete));
    const options = { capture: true, passive: true };
    for (const name of SIGNS_OF_LIFE) window.addEventListener(name, report, options);
    report();
    return () => {
      for (const name of SIGNS_OF_LIFE) window.removeEventListener(name, report, options);
    };
  }, [trackActivity, isOnboardingComplete]);

  useEffect(() => {
    if (!trackActivity || !isOnboardingComplete) return;
    const timer = setInterval(() => checkTimeout(), checkInterval);
    return () => clearInterval(timer);
  }, [trackActivity, isOnboardingComplete, checkInterval]);
}

/**
 * After a sleep the first move of the mouse comes before the next check of the time limit, and it may
 * be a stranger's: a session that has timed out is not brought back.
 */
async function updateActivity(hasTimeLimit: boolean): Promise<void> {
  try {
    if (hasTimeLimit && (await securityService.checkTimeout())) return;
    await securityService.updateActivity();
  } catch (error) {
    logger.error("Failed to update activity:", error);
  }
}

/**
 * Passes the first call on at once, and of those that follow closely only one, at the end of the
 * interval: the last sign of life counts as well.
 */
export function atMostEvery(interval: number, action: () => void): () => void {
  let lastRun = Number.NEGATIVE_INFINITY;
  let pending: ReturnType<typeof setTimeout> | undefined;
  const run = () => {
    pending = undefined;
    lastRun = performance.now();
    action();
  };
  return () => {
    if (pending !== undefined) return;
    const rest = lastRun + interval - performance.now();
    if (rest > 0) pending = setTimeout(run, rest);
    else run();
  };
}
