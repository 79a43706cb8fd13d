/** The idle time after which the vault locks itself. The core keeps it until the application quits. */
import { useEffect, useState } from "react";
import { track } from "../../shell/analytics";
import { APP_CONFIG } from "../../shell/app-config";
import { logger } from "../../shell/bridge/logger";
import { messageOf } from "../../shell/message-of";
import { securityService } from "../security-service";

/**
 * Stands for a plain `false` from the core, and for a failure that brings no text.
 */
const NOT_UPDATED = "Failed to update session timeout";

/** Lives as long as the settings page, whichever of its sections shows. */
export type AutoLock = ReturnType<typeof useAutoLock>;

export function useAutoLock() {
  // The default shows until the core has answered, and stays if the reading fails.
  const [currentTimeout, setCurrentTimeout] = useState(APP_CONFIG.SESSION_TIMEOUT.DEFAULT_SECONDS);
  const [isLoading, setLoading] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [success, setSuccess] = useState<string | null>(null);

  useEffect(() => {
    securityService.getTimeout().then(setCurrentTimeout, (failure) => {
      logger.error("Failed to load timeout setting:", failure);
      setError("Failed to load current timeout setting");
    });
  }, []);

  const onTimeoutChange = async (seconds: number) => {
    // Choosing the value already set calls nothing, tracks nothing and leaves the last message
    // standing.
    if (seconds === currentTimeout) return;
    setLoading(true);
    setError(null);
    setSuccess(null);
    try {
      // A refusal is thrown so that it ends in the same `catch` as a failed call.
      if (!(await securityService.setTimeout(seconds))) throw new Error(NOT_UPDATED);
      // Set only after the core has agreed, so a failed change leaves the old value selected.
      setCurrentTimeout(seconds);
      setSuccess("Session timeout updated successfully");
      // `currentTimeout` is still the value from the render in which the change began. Going from
      // 600 to 300 therefore reports 600 as the previous one, although the new value has just been
      // set.
      track("settings_session_timeout_changed", {
        timeout_seconds: seconds,
        previous_timeout_seconds: currentTimeout,
      });
    } catch (failure) {
      setError(messageOf(failure) || NOT_UPDATED);
      track("settings_session_timeout_change_failed", { timeout_seconds: seconds });
    } finally {
      setLoading(false);
    }
  };
  return { currentTimeout, isLoading, error, success, onTimeoutChange };
}
