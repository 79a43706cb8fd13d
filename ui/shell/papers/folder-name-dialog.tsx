/** Asks for a folder's name, for a new folder or another name. Shown only while it is open. */
import { useState } from "react";
import { isWriteBlocked, type WriteBlockedReply } from "../../../common/bridge/write-blocked";
import { FOLDER_NAME_TAKEN, type VaultFolder } from "../../../common/records/documents";
import type { RecordResult } from "../../../common/records/results";
import { toTitleCase } from "../../../common/text";
import { FormTextField } from "../fields/form-field";
import { useFocusAfter } from "../focus-return";
import { useLatestAnswer } from "../latest-answer";
import { useSnackbar } from "../snackbar";
import { WorkDialog } from "../work-dialog";
import { documentsService } from "./documents-service";

interface FolderNameDialogProps {
  title: string;
  /** Its button. */
  action: string;
  /**
   * The present name when a folder is renamed. It is read only when the dialog first appears; a
   * later change doesn't reach the field.
   */
  name?: string;
  /**
   * Has to turn its failures into answers. After a rejection `isSaving` would stay set, and
   * nothing could be begun again.
   */
  save(name: string): Promise<RecordResult<{ folder: VaultFolder }> | WriteBlockedReply>;
  done: string;
  /** Said when the answer has no words of its own. */
  failure: string;
  /**
   * Called for each answer that reports a failure, a taken name included, but not for a blocked
   * write.
   */
  onFailed?(): void;
  /** Comes after `onClose`. */
  onDone(folder: VaultFolder): void;
  onClose(): void;
}

export function FolderNameDialog(props: FolderNameDialogProps) {
  const { title, action, save, done, failure, onFailed, onDone, onClose } = props;
  const [name, setName] = useState(props.name ?? "");
  // Stands beneath the field and is set only for a taken name; other failures go to the snackbar.
  const [problem, setProblem] = useState("");
  const [isSaving, setSaving] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  const field = useFocusAfter<HTMLInputElement>(isSaving);

  const begin = () => {
    // What is sent is the title-cased name, not the letters as typed.
    const stored = toTitleCase(name);
    // Enter in the field comes here without passing the button and its `canBegin`, so an empty
    // name and a save under way are turned away here as well.
    if (!stored || isSaving) return;
    setProblem("");
    setSaving(true);
    latest.ask(
      save(stored),
      (answer) => {
        // Comes before every check, because after a blocked write or a failure the dialog stays
        // open and must be usable again.
        setSaving(false);
        if (isWriteBlocked(answer)) return;
        if (answer.success) {
          showSnackbar(done, "success");
          onClose();
          return onDone(answer.folder);
        }
        onFailed?.();
        // A taken name can be mended in the field, so it is reported there and not in the
        // snackbar.
        if (answer.error !== FOLDER_NAME_TAKEN)
          return showSnackbar(answer.error || failure, "error");
        // The field takes over the name as it was sent, so that the problem stands beside the very
        // name that was refused.
        setName(stored);
        setProblem(answer.error);
      },
      // The service makes an answer of every failure.
      () => {},
    );
  };

  return (
    <WorkDialog
      title={title}
      width={400}
      action={action}
      canBegin={Boolean(name.trim())}
      isWorking={isSaving}
      onBegin={begin}
      onClose={onClose}
    >
      <FormTextField
        label="Folder name"
        autoFocus
        inputRef={field}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={({ key, nativeEvent }) =>
          // Some keyboards also end a word with it.
          key === "Enter" && !nativeEvent.isComposing && begin()
        }
        error={Boolean(problem)}
        helperText={problem || " "}
        slotProps={{ formHelperText: { role: "alert" } }}
        sx={{ mt: 1 }}
      />
    </WorkDialog>
  );
}

type NewFolderDialogProps = Pick<FolderNameDialogProps, "onFailed" | "onDone" | "onClose">;

/**
 * Without a `name` the field begins empty. The caller supplies only the three callbacks; the words
 * and the way of saving are settled here.
 */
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
