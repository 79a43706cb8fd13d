/** "Restart now": saves what is being typed, then lets the core install the version that is ready. */
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { leavePage } from "../../shell/page/unsaved-work";
import { useSnackbar } from "../../shell/snackbar";

/** When it fails after the vault was closed, the session's own check brings the login screen. */
export function useRestart(logText: string): () => void {
  const { showSnackbar } = useSnackbar();
  const install = async () => {
    try {
      const answer = await desktopBridge()?.api.update.install();
      if (answer?.success === false) throw new Error(answer.error);
    } catch (error) {
      logger.error(logText, error);
      const reason = (error instanceof Error && error.message) || "Unknown error";
      showSnackbar(`Failed to install update: ${reason}`, "error");
    }
  };
  return () => leavePage(install);
}
