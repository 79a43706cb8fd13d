/**
 * "Restart now": saves what is being typed, then lets the core install the version that is ready. The
 * vault closes meanwhile, so the window is covered from the press to the end of it all.
 */
import { createContext, useContext, useState } from "react";
import { flushSync } from "react-dom";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { messageOf } from "../../shell/message-of";
import { leavePage, savePage } from "../../shell/page/unsaved-work";
import { useSnackbar } from "../../shell/snackbar";
import { securityService } from "../security-service";

/** A failure is logged after `logText`. */
type Restart = (logText: string) => void;

export const RestartContext = createContext<Restart>(() => {});

export function useRestart(logText: string): () => void {
  const restart = useContext(RestartContext);
  return () => restart(logText);
}

/** For the window itself, which outlasts the session. */
export function useRestarting(signOut: () => Promise<void>) {
  const [isRestarting, setRestarting] = useState(false);
  const { showSnackbar } = useSnackbar();

  const install = async (logText: string) => {
    flushSync(() => setRestarting(true));
    await savePage();
    try {
      const answer = await desktopBridge()?.api.update.install();
      if (answer?.success === false) throw new Error(answer.error);
    } catch (error) {
      logger.error(logText, error);
      const reason = messageOf(error) || "Unknown error";
      const isOpen = await securityService.checkAuth().catch(() => false);
      if (!isOpen) await signOut();
      // Last: whatever stands there goes with the session.
      showSnackbar(`Failed to install update: ${reason}`, "error");
    }
    setRestarting(false);
  };
  const restart: Restart = (logText) => leavePage(() => install(logText));
  return { isRestarting, restart };
}
