/** One statement on its way into the vault, as the open dialog follows it. */
import { useEffect, useRef, useState } from "react";
import type {
  StatementImportFailure,
  StatementProcessingResult,
} from "../../../../common/records/statements";
import { useSnackbar } from "../../../shell/snackbar";
import { classifyStatementError } from "./failure-explanation";
import { fileService, type StatementImportAnswer } from "./file-service";
import {
  trackMutualFundStatementImportFailed,
  trackMutualFundStatementImportSucceeded,
} from "./import-texts";
import { warningOf } from "./result/left-out";

/**
 * The status decides which other fields exist: a result comes only with success and a failure only
 * with error, so readers have to check it first.
 */
type ImportState =
  | { status: "idle" | "connecting" | "uploading" }
  | { status: "success"; result: StatementProcessingResult }
  | { status: "error"; failure: Omit<StatementImportFailure, "success"> };

interface UploadEvents {
  onImported(): void;
  /**
   * Called in place of any message when the write was blocked.
   */
  onWriteBlocked?(): void;
  /** The dialog stays open with it, if it still is. */
  showsResult: boolean;
}

export function useUpload({ onImported, onWriteBlocked, showsResult }: UploadEvents) {
  const { showSnackbar } = useSnackbar();
  const [state, setState] = useState<ImportState>({ status: "idle" });
  // A ref and not state, since upload reads it after its awaits, when the values of its own render
  // may be out of date. The effect sets it to true again on each mount, because Strict Mode runs
  // the cleanup once before the real use.
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const upload = async (file: File, password: string) => {
    setState({ status: "uploading" });
    // "connecting" appears only if connectToDrive calls back; the next line then returns to
    // "uploading" for the statement itself.
    await fileService.connectToDrive(() => setState({ status: "connecting" }));
    setState({ status: "uploading" });
    // A rejected call becomes the same shape as a refused statement, so the last branch below
    // handles both.
    const answer = await fileService
      .processStatement(file, password)
      .catch((error: Error): StatementImportAnswer => ({ success: false, error: error.message }));
    // A blocked write is neither success nor failure: nothing is tracked and the state goes back
    // to idle.
    if ("blocked" in answer) {
      setState({ status: "idle" });
      onWriteBlocked?.();
    } else if (answer.success) {
      trackMutualFundStatementImportSucceeded();
      setState({ status: "success", result: answer.processingResult });
      const warning = warningOf(answer.processingResult);
      // The snackbar is needed when the dialog is gone or won't show the result; otherwise the
      // warning would be told twice.
      if (warning && !(isOpen.current && showsResult)) showSnackbar(warning, "warning");
      // Whatever is open by now, this answer is no reason to close it.
      if (isOpen.current) onImported();
    } else {
      const error = answer.error || "Failed to process statement";
      trackMutualFundStatementImportFailed(error);
      setState({ status: "error", failure: { error, folioNumber: answer.folioNumber } });
      // While the dialog is mounted, the error state carries the failure, so the snackbar speaks
      // only after it has closed.
      if (!isOpen.current) showSnackbar(classifyStatementError(error).title, "error");
    }
  };

  return {
    state,
    upload,
    fail: (error: string) => setState({ status: "error", failure: { error } }),
    startOver: () => setState({ status: "idle" }),
  };
}
