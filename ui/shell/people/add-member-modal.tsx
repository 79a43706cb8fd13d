/** Adds somebody to the family from wherever a member is picked. Shown only while it is open. */
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import { useId, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { FamilyProfile, NewProfile } from "../../../common/records/family";
import type { Gender } from "../../../common/text";
import { logger } from "../bridge/logger";
import { DateInputWithPicker } from "../fields/date-field";
import { ChoiceField, FormTextField } from "../fields/form-field";
import { SaveButton } from "../fields/save-button";
import { useFocusAfter } from "../focus-return";
import { useLatestAnswer } from "../latest-answer";
import { useHalfDone } from "../page/half-done";
import { useSnackbar } from "../snackbar";
import { trackProfileCreated, trackProfileCreateFailed } from "./member-events";
import { profileService } from "./profile-service";

const DEFAULT_SUCCESS_MESSAGE = "Profile created. You can add personal and contact details now.";
const FAILURE = "Profile creation failed. Try again.";

/**
 * Each value doubles as its own label, so what the user reads is exactly what is saved. The type
 * parameter keeps the literal words, which lets the gender list be checked against its type.
 */
const choices = <Value extends string>(...values: Value[]) =>
  values.map((value) => ({ value, label: value }));

export const GENDERS = choices<Gender>("Male", "Female", "Other");

// biome-ignore format: in pairs
export const RELATIONSHIP_OPTIONS = choices(
  "Husband", "Wife", "Son", "Daughter", "Father", "Mother", "Brother", "Sister", "Other",
);

interface AddMemberModalProps {
  /**
   * Called after a successful creation as well as when the user gives up, so it alone does not
   * tell whether a member was added.
   */
  onClose(): void;
  /** Comes before `onClose`. */
  onMemberCreated(member: FamilyProfile): void;
  successMessage?: string;
}

export function AddMemberModal(props: AddMemberModalProps) {
  const { onClose, onMemberCreated, successMessage = DEFAULT_SUCCESS_MESSAGE } = props;
  const { showSnackbar } = useSnackbar();
  const [name, setName] = useState("");
  const [dateOfBirth, setDateOfBirth] = useState("");
  // An empty string means "not chosen" in the form; it is turned into null when the profile is
  // built.
  const [gender, setGender] = useState<Gender | "">("");
  const [relationship, setRelationship] = useState("");
  // One sentence for the whole form, drawn under the name field whatever it is about: a missing
  // name, input that the save button reports as unreadable, or a failed request.
  const [problem, setProblem] = useState("");
  const [isSaving, setSaving] = useState(false);
  const latest = useLatestAnswer();
  // The button is disabled while saving, and a disabled button cannot keep the focus; the hook is
  // told of the saving state and gives the ref for the button.
  const addButton = useFocusAfter<HTMLButtonElement>(isSaving);
  // Anything typed or chosen counts, even a name made of spaces, which could not be saved.
  const isChanged = [name, dateOfBirth, gender, relationship].some(Boolean);
  // `leave` wraps the closing by Escape or a click outside, and `question` is drawn at the end of
  // the dialog. The Cancel button calls `onClose` directly.
  const { leave, question } = useHalfDone("family member", isChanged, isSaving);
  const titleId = useId();

  // For attempts that were really made. The check for a missing name sets the sentence itself and
  // so sends no failure event.
  const fail = (sentence: string) => {
    trackProfileCreateFailed();
    setProblem(sentence);
  };

  const add = async () => {
    // Stops before the saving state is set, so the form stays usable and no request goes out. A
    // name of spaces only is refused too.
    if (!name.trim()) return setProblem("Please enter a name.");
    setProblem("");
    setSaving(true);
    // Optional fields left empty go out as null and not as "", and the name loses its outer
    // spaces: " Asha " is sent as "Asha".
    const profile: NewProfile = {
      name: name.trim(),
      dateOfBirth: dateOfBirth || null,
      gender: gender || null,
      relationship: relationship || null,
    };
    await latest.ask(
      profileService.createProfile(profile),
      (answer) => {
        // Comes before the branches below, so the form can be used again whichever of them is
        // taken.
        setSaving(false);
        // A blocked write is treated as neither success nor failure: no event, no sentence, and
        // the dialog stays open with what was entered.
        if (isWriteBlocked(answer)) return;
        // A success without a profile counts as a failure, because `onMemberCreated` needs the new
        // member. An empty message from the service gives way to the general sentence.
        if (answer.status !== "success" || !answer.profile) return fail(answer.message || FAILURE);
        trackProfileCreated();
        showSnackbar(successMessage, "success");
        // The caller gets the member before the dialog is told to close, as the props promise.
        onMemberCreated(answer.profile);
        onClose();
      },
      (error) => {
        // The error itself goes only to the log; the user reads the general sentence and can try
        // again with the fields still filled.
        logger.error("Failed to create profile", error);
        setSaving(false);
        fail(FAILURE);
      },
    );
  };

  return (
    <Dialog
      open
      onClose={isSaving ? undefined : () => leave(onClose)}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "72%", maxWidth: 410 } } }}
    >
      <DialogTitle id={titleId}>Add Family Member</DialogTitle>
      <DialogContent sx={{ display: "flex", flexDirection: "column", gap: 2 }}>
        <FormTextField
          label="Full name"
          required
          autoFocus
          disabled={isSaving}
          value={name}
          onChange={(event) => setName(event.target.value)}
          error={Boolean(problem)}
          helperText={problem || " "}
          slotProps={{ formHelperText: { role: "alert" } }}
          sx={{ mt: 1, mb: -0.75 }}
        />
        <DateInputWithPicker
          label="Date of birth"
          variant="outlined"
          fullWidth
          disabled={isSaving}
          value={dateOfBirth}
          onChange={setDateOfBirth}
        />
        <ChoiceField<Gender>
          label="Gender"
          choices={GENDERS}
          emptyHint="Select gender"
          disabled={isSaving}
          value={gender}
          onChange={setGender}
        />
        <ChoiceField
          label="Relationship"
          choices={RELATIONSHIP_OPTIONS}
          emptyHint="Select relationship"
          disabled={isSaving}
          value={relationship}
          onChange={setRelationship}
        />
      </DialogContent>
      <DialogActions>
        <Button variant="text" disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <SaveButton ref={addButton} disabled={isSaving} onUnreadable={setProblem} onClick={add}>
          {isSaving ? "Creating…" : "Add"}
        </SaveButton>
      </DialogActions>
      {question}
    </Dialog>
  );
}
