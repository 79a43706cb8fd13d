/** Signs in to a drive's Google account again, and says why that didn't work if it didn't. */
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { logger } from "../../shell/bridge/logger";
import { useSnackbar } from "../../shell/snackbar";
import { backupStatusService } from "./backup-status-service";

export function useReconnect(component: string) {
  const { showSnackbar } = useSnackbar();
  return async (emailId: number) => {
    try {
      const answer = await backupStatusService.reconnectEmail(emailId);
      if (!answer.success && !isWriteBlocked(answer)) showSnackbar(answer.error, "error");
    } catch (error) {
      logger.error(`${component}: Failed to reconnect`, error);
    }
  };
}
