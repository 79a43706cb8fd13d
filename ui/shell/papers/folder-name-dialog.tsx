/** Asks for a folder's name, for a new folder or another name. Shown only while it is open. */
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import { type FormEvent, useId, useState } from "react";
import { isWriteBlocked, type WriteBlockedReply } from "../../../common/bridge/write-blocked";
import { FOLDER_NAME_TAKEN, type VaultFolder } from "../../../common/records/documents";
import type { RecordResult } from "../../../common/records/results";
import { toTitleCase } from "../../../common/text";
import { FormTextField } from "../fields/form-field";
import { useFocusAfter } from "../focus-return";
import { useLatestAnswer } from "../latest-answer";
import { useSnackbar } from "../snackbar";
import { documentsService } from "./documents-service";

interface FolderNameDialogProps {
  title: string;
  /** Its button. */
  action: string;
  name?: string;
  save(name: string): Promise<RecordResult<{ folder: VaultFolder }> | WriteBlockedReply>;
  done: string;
  /** Said when the answer has no words of its own. */
  failure: string;
  onFailed?(): void;
  /** Comes after `onClose`. */
  onDone(folder: VaultFolder): void;
  onClose(): void;
}

export function FolderNameDialog(props: FolderNameDialogProps) {
  const { title, action, save, done, failure, onFailed, onDone, onClose } = props;
  const [name, setName] = useState(props.name ?? "");
  const [problem, setProblem] = useState("");
  const [isSaving, setSaving] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  const field = useFocusAfter<HTMLInputElement>(isSaving);
  const titleId = useId();

  const submit = (event: FormEvent) => {
    event.preventDefault();
    const stored = toTitleCase(name);
    if (!stored || isSaving) return;
    setProblem("");
    setSaving(true);
    latest.ask(
      save(stored),
      (answer) => {
        setSaving(false);
        if (isWriteBlocked(answer)) return;
        if (answer.success) {
          showSnackbar(done, "success");
          onClose();
          return onDone(answer.folder);
        }
        onFailed?.();
        if (answer.error !== FOLDER_NAME_TAKEN)
          return showSnackbar(answer.error || failure, "error");
        setName(stored);
        setProblem(answer.error);
      },
      // The service makes an answer of every failure.
      () => {},
    );
  };

  return (
    <Dialog
      open
      onClose={isSaving ? undefined : onClose}
      aria-labelledby={titleId}
      slotProps={{ paper: { component: "form", onSubmit: submit, sx: { width: 400 } } }}
    >
      <DialogTitle id={titleId}>{title}</DialogTitle>
      <DialogContent>
        <FormTextField
          label="Folder name"
          autoFocus
          disabled={isSaving}
          inputRef={field}
          value={name}
          onChange={(event) => setName(event.target.value)}
          error={Boolean(problem)}
          helperText={problem || " "}
          slotProps={{ formHelperText: { role: "alert" } }}
          sx={{ mt: 1 }}
        />
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" variant="contained" disabled={isSaving || !name.trim()}>
          {isSaving ? <CircularProgress size={20} color="inherit" aria-label={action} /> : action}
        </Button>
      </DialogActions>
    </Dialog>
  );
}

type NewFolderDialogProps = Pick<FolderNameDialogProps, "onFailed" | "onDone" | "onClose">;

export function NewFolderDialog(props: NewFolderDialogProps) {
  return (
    <FolderNameDialog
      title="New folder"
      action="Create"
      save={documentsService.createFolder}
      done="Folder created"
      failure="Could not create folder."
      {...props}
    />
  );
}
