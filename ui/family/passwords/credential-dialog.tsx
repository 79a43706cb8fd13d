/** Adds a credential, or changes the one that it is given. Shown only while it is open. */
import Typography from "@mui/material/Typography";
import { useRef, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { normalizeNoteBodyForEditor, noteBodyForStorage } from "../../../common/note-bodies";
import type { Credential, CredentialFields } from "../../../common/records/credentials";
import { track } from "../../shell/analytics";
import { credentialService } from "../../shell/bridge/credential-service";
import { FormTextField, fieldLook } from "../../shell/fields/form-field";
import { PasswordField } from "../../shell/fields/password-field";
import { useFocusWhenWrong } from "../../shell/focus-return";
import { useLatestAnswer } from "../../shell/latest-answer";
import { NoteRichTextEditor } from "../../shell/notes/note-rich-text-editor";
import { useHalfDone } from "../../shell/page/half-done";
import { InsuranceFieldRow } from "../../shell/records/details";
import { useSnackbar } from "../../shell/snackbar";
import { WorkDialog } from "../../shell/work-dialog";

const CREDENTIAL_TITLE_PLACEHOLDER = "e.g. HDFC Bank login, laptop password, credit card PIN";
const CREDENTIAL_NOTES_PLACEHOLDER = "Anything important to remember goes here.";

/**
 * Returned as the error of a refused save, so it appears under the title field like any other
 * problem.
 */
const UPDATED_MEANWHILE =
  "This login has been updated in the meantime. Please close this form and open it again.";

interface AddCredentialModalProps {
  credential?: Credential;
  /** Comes before `onClose`; also with what a portal has saved while the dialog was open. */
  onSaved(credential: Credential): void;
  onClose(): void;
}

/**
 * With a credential it edits, without one it adds. Saving goes from save through update or create
 * to onSaved and onClose; whatever fails on the way leaves the dialog open with all that was
 * typed.
 */
export function AddCredentialModal({ onSaved, onClose, ...given }: AddCredentialModalProps) {
  // As it was when the dialog opened.
  const [credential] = useState(given.credential);
  // Kept as the measure for isChanged. Columns that are null become empty texts for the fields,
  // and save turns them back into null.
  const [original] = useState({
    title: credential?.title ?? "",
    username: credential?.username ?? "",
    password: credential?.password ?? "",
    url: credential?.url ?? "",
    notes: normalizeNoteBodyForEditor(credential?.notes),
  });
  const [fields, setFields] = useState(original);
  const [problem, setProblem] = useState("");
  const titleField = useRef<HTMLInputElement>(null);
  useFocusWhenWrong(titleField, problem);
  const [isSaving, setSaving] = useState(false);
  // Comparing as JSON works because change overwrites a key in its place, so the order of the keys
  // stays the same. A letter typed and removed again counts as no change.
  const isChanged = JSON.stringify(fields) !== JSON.stringify(original);
  const { leave, question } = useHalfDone("credential", isChanged, isSaving);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  // Builds on the last state rather than on the fields of this render, so two changes in quick
  // succession don't undo each other.
  const change = (field: keyof typeof fields) => (text: string) =>
    setFields((last) => ({ ...last, [field]: text }));
  // For the fields that report an event; the password field and the editor hand over the text
  // itself and take change directly.
  const plain = (field: "title" | "username" | "url") => ({
    value: fields[field],
    onChange: (event: { target: { value: string } }) => change(field)(event.target.value),
  });

  // Reached both by a refused answer and by a request that threw. A missing or empty reason gives
  // the general sentence, such as "Failed to add credential. Try again." Only failures to add are
  // counted.
  const fail = (reason?: string) => {
    if (!credential) track("vault_credential_create_failed");
    setProblem(reason || `Failed to ${credential ? "save" : "add"} credential. Try again.`);
  };

  /** A portal may have brought a new password while this form was open. Then that one stays. */
  const update = async (opened: Credential, record: CredentialFields) => {
    // Read just before writing, to be compared with what the form was opened with.
    const stored = await credentialService.getById(opened.id);
    // Only the columns that the form writes are compared, so a difference in any other doesn't
    // stop the save.
    const columns = Object.keys(record) as (keyof CredentialFields)[];
    // A credential that is no longer found goes on to the update too, whose answer then decides.
    // If the password was "a" on opening and is "b" now, nothing is written.
    if (!stored || columns.every((column) => stored[column] === opened[column]))
      return credentialService.update(opened.id, record);
    // The page behind gets the newer record, but the dialog stays open. Since the opened
    // credential is fixed, saving again compares with the same old values; only opening the form
    // anew takes up the new ones.
    onSaved(stored);
    return { success: false, error: UPDATED_MEANWHILE } as const;
  };

  const save = () => {
    const title = fields.title.trim();
    // A title of blanks alone ends here, before anything is sent.
    if (!title) return setProblem("Please enter a title.");
    setProblem("");
    setSaving(true);
    // Holds no source, which is added only on creating. An update therefore neither compares nor
    // changes it.
    const record = {
      title,
      username: fields.username.trim() || null,
      // Blanks belong to it.
      password: fields.password || null,
      notes: noteBodyForStorage(fields.notes),
      url: fields.url.trim() || null,
    };
    latest.ask(
      credential
        ? update(credential, record)
        : credentialService.create({ ...record, source: "manual" }),
      (answer) => {
        // Before any of the cases below, so that each of them leaves the form usable again.
        setSaving(false);
        // Neither a success nor a failure to this form: it shows no message, counts nothing and
        // stays open.
        if (isWriteBlocked(answer)) return;
        if (!answer.success) return fail(answer.error);
        if (!credential) track("vault_credential_created");
        showSnackbar(credential ? "Credential saved." : "Credential added.", "success");
        onSaved(answer.credential);
        onClose();
      },
      () => {
        // What was thrown isn't shown; the general sentence takes its place.
        setSaving(false);
        fail();
      },
    );
  };

  return (
    <WorkDialog
      title={credential ? "Edit Credential" : "Add Credential"}
      width={610}
      action={credential ? "Save" : "Add"}
      working={credential ? "Saving…" : "Adding…"}
      canBegin
      isWorking={isSaving}
      onBegin={save}
      onClose={onClose}
      onDismiss={() => leave(onClose)}
    >
      <FormTextField
        inputRef={titleField}
        label="Title"
        required
        autoFocus
        placeholder={CREDENTIAL_TITLE_PLACEHOLDER}
        {...plain("title")}
        error={Boolean(problem)}
        helperText={problem || " "}
        slotProps={{ formHelperText: { role: "alert" } }}
        sx={{ mt: 1, mb: -0.75 }}
      />
      <InsuranceFieldRow>
        <FormTextField
          label="Username"
          placeholder="e.g. Login ID, UAN etc"
          {...plain("username")}
        />
        <PasswordField
          label="Password"
          placeholder="e.g. NetBanking password, Credit card PIN"
          autoComplete="new-password"
          size="small"
          value={fields.password}
          onChange={change("password")}
          slotProps={{ inputLabel: { shrink: true } }}
          sx={fieldLook}
        />
      </InsuranceFieldRow>
      <FormTextField label="URL" placeholder="https://netbanking.example.in" {...plain("url")} />
      <div>
        <Typography variant="caption" component="p" sx={{ mb: 0.5 }}>
          Notes
        </Typography>
        <NoteRichTextEditor
          variant="compact"
          editable
          showPlaceholderOnlyWhenEmpty
          instanceKey={`credential ${credential?.id ?? "new"}`}
          value={fields.notes}
          onChange={change("notes")}
          placeholder={CREDENTIAL_NOTES_PLACEHOLDER}
        />
      </div>
      {question}
    </WorkDialog>
  );
}
