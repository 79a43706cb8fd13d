/** Brings a statement of CAMS and KFintech into the vault: how to get one, and where to hand it in. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { type FormEvent, useEffect, useEffectEvent, useId, useState } from "react";
import type { CamsStatementSubmission } from "../../../../common/records/portals";
import { desktopBridge, isDesktopShell } from "../../../shell/bridge/desktop-shell";
import { useSecurePassword } from "../../../shell/secure-password";
import { CamsStatementSubmittedDialog } from "./cams-statement-dialog";
import { CloseButton } from "./close-button";
import { fileService } from "./file-service";
import { ImportFailure } from "./import-failure";
import { ImportProgress } from "./import-progress";
import { ProcessingResultSummary } from "./result/processing-result-summary";
import { HelpLink, StatementHelpDialog, StatementHelpSection } from "./statement-help";
import { UploadPanel } from "./upload-panel";
import { useUpload } from "./use-upload";

interface ImportStatementModalProps {
  open: boolean;
  onClose(): void;
  /**
   * Something was imported: time to load anew. Also when the dialog was closed meanwhile, or the page
   * left and opened again.
   */
  onSuccess(): void;
  /** The first run shows what was imported itself, so the dialog closes at once. */
  isOnboarding?: boolean;
  /** In the first run: the application is read-only at the moment. */
  onWriteBlocked?(): void;
}

/** Stands beside whatever shows funds, open or not, and hears of every import. */
export function ImportStatementModal(props: ImportStatementModalProps) {
  // Kept here and not in the open dialog, so a submission that arrives while the dialog is closed
  // waits until it's opened next.
  const [submission, setSubmission] = useState<CamsStatementSubmission | null>(null);
  // The listener below is registered once, at mount. Going through an effect event lets it call
  // the onSuccess of the latest render without subscribing again.
  const onSaved = useEffectEvent(props.onSuccess);

  useEffect(() => {
    // Without the desktop bridge, setting up the listener would throw, so outside the desktop
    // shell nothing is registered.
    if (!isDesktopShell()) return;
    return fileService.setupProgressListener((steps) => {
      // This holds only for the event with the message "Done". When saving merely begins, four
      // steps are completed and the fifth is processing, so nothing is loaded before the core has
      // finished.
      if (steps.every(({ status }) => status === "completed")) onSaved();
    });
  }, []);
  // What the bridge returns becomes the effect's cleanup. If the bridge or its background events
  // are missing, the chain gives undefined and there is nothing to clean up.
  useEffect(() => desktopBridge()?.events.background?.onCamsStatementSubmitted(setSubmission), []);

  // Must stay below the hooks, which have to run on each render. Leaving the open dialog out
  // entirely drops its step, file and upload state, so each opening starts afresh while the
  // listeners above live on.
  if (!props.open) return null;
  return (
    <OpenDialog {...props} submission={submission} onSubmissionRead={() => setSubmission(null)} />
  );
}

interface OpenDialogProps extends ImportStatementModalProps {
  submission: CamsStatementSubmission | null;
  onSubmissionRead(): void;
}

/**
 * Shows one view per upload status: the two tabs while idle, then progress, and then the result or
 * the failure. Step and file are held here and not in the tabs, so they outlast the views and are
 * still there when the user comes back to idle after a failure.
 */
function OpenDialog(props: OpenDialogProps) {
  const { onClose, isOnboarding = false, onWriteBlocked, submission, onSubmissionRead } = props;
  const [step, setStep] = useState<1 | 2>(1);
  const [file, setFile] = useState<File | null>(null);
  const { password, setPassword, clearPassword } = useSecurePassword();
  const [isHelpOpen, setHelpOpen] = useState(false);
  // The first run and the normal dialog differ here. In the first run a finished import closes the
  // dialog, no result is shown and a read-only answer is passed to the caller; otherwise the
  // password is cleared and the dialog stays open for the result.
  const { state, upload, fail, startOver } = useUpload({
    onImported: isOnboarding ? onClose : clearPassword,
    showsResult: !isOnboarding,
    onWriteBlocked: isOnboarding ? onWriteBlocked : undefined,
  });
  // Prefix for the ids in this dialog. The upload button sits in the actions, outside the form,
  // and submits it only because both use the same form id.
  const id = useId();
  const openHelp = () => setHelpOpen(true);

  // Judges by the type the browser reports, not by the content, so a file with an empty type is
  // refused as well. A refused file leaves an earlier choice in place.
  const choose = (picked: File) => {
    if (picked.type === "application/pdf") setFile(picked);
    else fail("Only PDF files are supported");
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The button is already disabled without a file; this check also narrows the type, so that
    // upload gets a real File.
    if (file) upload(file, password);
  };

  return (
    <Dialog open aria-labelledby={`${id}-title`} slotProps={{ paper: { sx: paper } }}>
      <DialogTitle id={`${id}-title`} sx={{ pr: 8 }}>
        Import Mutual Fund Statement
      </DialogTitle>
      <CloseButton onClick={onClose} />
      <DialogContent>
        {state.status === "idle" && (
          <>
            <Tabs
              variant="fullWidth"
              value={step}
              onChange={(_, chosen: 1 | 2) => setStep(chosen)}
              sx={{ mb: 3, borderBottom: 1, borderColor: "divider" }}
            >
              <Tab value={1} label="Step 1: Get Mutual Fund Statement" {...tabOf(id, 1)} />
              <Tab value={2} label="Step 2: Upload to zelvanti" {...tabOf(id, 2)} />
            </Tabs>
            <Box role="tabpanel" id={`${id}-panel`} aria-labelledby={`${id}-tab-${step}`}>
              <HelpLink onClick={openHelp} />
              {step === 1 ? (
                <StatementHelpSection />
              ) : (
                <form id={`${id}-form`} onSubmit={submit}>
                  <UploadPanel
                    file={file}
                    onChoose={choose}
                    onRemove={() => setFile(null)}
                    password={password}
                    onPassword={setPassword}
                  />
                </form>
              )}
            </Box>
          </>
        )}
        {(state.status === "connecting" || state.status === "uploading") && (
          <ImportProgress isConnecting={state.status === "connecting"} />
        )}
        {state.status === "success" && <ProcessingResultSummary result={state.result} />}
        {state.status === "error" && (
          <ImportFailure {...state.failure} onTryAgain={startOver} onHelp={openHelp} />
        )}
      </DialogContent>
      <DialogActions sx={[{ justifyContent: "center" }, state.status === "success" && lineAbove]}>
        {state.status === "idle" && step === 2 && (
          <Button type="submit" form={`${id}-form`} variant="contained" disabled={!file}>
            Upload
          </Button>
        )}
        {state.status === "success" && (
          <Button variant="contained" autoFocus onClick={onClose}>
            View Portfolio
          </Button>
        )}
      </DialogActions>
      {isHelpOpen && <StatementHelpDialog onClose={() => setHelpOpen(false)} />}
      {submission && (
        <CamsStatementSubmittedDialog
          data={submission}
          onClose={() => {
            // The submission is cleared first, which takes the notice away and keeps it from
            // showing at the next opening. The user then lands on the upload tab, as the statement
            // has been asked for.
            onSubmissionRead();
            setStep(2);
          }}
        />
      )}
    </Dialog>
  );
}

/**
 * Both tabs name the same panel, because only one is rendered and its content changes. The panel
 * in turn takes its label from the tab that's chosen.
 */
const tabOf = (id: string, step: number) => ({
  id: `${id}-tab-${step}`,
  "aria-controls": `${id}-panel`,
});

/** As high as its highest step, so that it doesn't jump from one to the next. */
const paper = { width: 800, maxWidth: "90vw", minHeight: "min(570px, 100% - 64px)" };

/** The result can be longer than the window. */
const lineAbove = { borderTop: 1, borderColor: "divider", pt: 2 };
