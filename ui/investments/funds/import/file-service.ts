/** Hands a statement to the core and follows what happens to it there. */
import { isWriteBlocked } from "../../../../common/bridge/write-blocked";
import { isDriveUnanswered } from "../../../../common/records/app-mode";
import type {
  StatementImportAnswer as CoreAnswer,
  StatementProgressEvent,
} from "../../../../common/records/statements";
import { desktopBridge } from "../../../shell/bridge/desktop-shell";
import { logger } from "../../../shell/bridge/logger";
import { messageOf } from "../../../shell/message-of";
import { PROCESSING_STEPS } from "./import-texts";

/** `blocked` when the application is read-only. */
export type StatementImportAnswer =
  CoreAnswer | { success: false; blocked: true; error?: undefined };

export interface ProcessingStepState {
  id: string;
  message: string;
  status: "pending" | "processing" | "completed" | "error";
}

const UNAVAILABLE = "File service not available";

export const fileService = {
  /**
   * A statement is refused while this computer doesn't hold the edit lock, and in the first run nobody
   * else asks for that again once Google Drive gave no answer.
   */
  async connectToDrive(onWait: () => void): Promise<void> {
    const appMode = desktopBridge()?.api.appMode;
    try {
      if (!appMode || !isDriveUnanswered(await appMode.getSnapshot())) return;
      onWait();
      await appMode.ensureReady({ resume: true });
    } catch (error) {
      logger.error("Failed to connect to Google Drive before an import:", error);
    }
  },

  async processStatement(statement: File, password = ""): Promise<StatementImportAnswer> {
    const file = desktopBridge()?.api.file;
    if (!file) throw new Error(UNAVAILABLE);
    try {
      const answer = await file.processStatement(statement, password);
      return isWriteBlocked(answer) ? { success: false, blocked: true } : answer;
    } catch (error) {
      const message = messageOf(error);
      return { success: false, error: message || "Failed to process statement" };
    }
  },

  /** Calls back with all steps after each one that the core reports; answers the end of it. */
  setupProgressListener(onProgress: (steps: ProcessingStepState[]) => void): () => void {
    const events = desktopBridge()?.events.file;
    if (!events) throw new Error(UNAVAILABLE);
    return events.onMutualFundStatementProgress((event) => {
      if (event?.step) onProgress(stepsAt(event));
    });
  },
};

export function pendingSteps(): ProcessingStepState[] {
  return PROCESSING_STEPS.map((step) => ({ ...step, status: "pending" }));
}

function stepsAt({ step, message }: StatementProgressEvent): ProcessingStepState[] {
  const steps = pendingSteps();
  if (message === "Done") return steps.map((each) => ({ ...each, status: "completed" }));
  const current = steps.findIndex(({ id }) => id === step);
  return steps.map((each, index) => {
    if (index < current) return { ...each, status: "completed" };
    if (index > current) return each;
    return { ...each, status: "processing", message: message || each.message };
  });
}
