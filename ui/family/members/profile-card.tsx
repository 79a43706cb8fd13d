/** Who a member is: to read, to edit in place, and to delete. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import { useNavigate } from "react-router";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { FamilyProfile, ProfileChanges } from "../../../common/records/family";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { DateInputWithPicker } from "../../shell/fields/date-field";
import { ChoiceField, FormTextField } from "../../shell/fields/form-field";
import { SaveButton } from "../../shell/fields/save-button";
import { useFocusKept } from "../../shell/focus-return";
import { PAGE_TITLE_ID } from "../../shell/frame/layout";
import { useLatestAnswer } from "../../shell/latest-answer";
import { MoreActions } from "../../shell/more-actions";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { useHalfDone } from "../../shell/page/half-done";
import { GENDERS, RELATIONSHIP_OPTIONS } from "../../shell/people/add-member-modal";
import { profileService } from "../../shell/people/profile-service";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { DetailRow } from "../../shell/records/details";
import { useSnackbar } from "../../shell/snackbar";
import { orFailure } from "./family-change";
import { trackFamily } from "./family-events";
import { formatDateOrFallback, formatGenderOrFallback, MemberAvatar } from "./member-details";

interface ProfileCardProps {
  profile: FamilyProfile;
  /**
   * Called only after a save that succeeded. Cancelling, or saving without a change, closes the
   * form and doesn't call it.
   */
  onSaved(): void;
}

/**
 * The box stays while its content changes between reading and editing. The delete dialog is a
 * sibling of both, with a flag of its own.
 */
export function ProfileCard({ profile, onSaved }: ProfileCardProps) {
  const [isEditing, setEditing] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const { showSnackbar } = useSnackbar();
  const navigate = useNavigate();
  // Spread on the outer box, the one element here that outlives the switch to the form and back.
  const place = useFocusKept<HTMLDivElement>();
  const { name, gender, date_of_birth, relationship } = profile;

  return (
    <Box {...place} sx={card}>
      {isEditing ? (
        <ProfileForm profile={profile} onSaved={onSaved} onClose={() => setEditing(false)} />
      ) : (
        <>
          <MemberAvatar member={profile} size={56} />
          <Typography
            variant="h4"
            component="h1"
            id={PAGE_TITLE_ID}
            sx={{ flex: 2, overflowWrap: "anywhere" }}
          >
            <InlineSensitiveName value={name} />
          </Typography>
          <Box sx={values}>
            <DetailRow label="Gender">{formatGenderOrFallback(gender)}</DetailRow>
            <DetailRow label="Date of birth">{formatDateOrFallback(date_of_birth)}</DetailRow>
            <DetailRow label="Relationship">{formatGenderOrFallback(relationship)}</DetailRow>
          </Box>
          <MoreActions
            actions={[
              { text: "Edit profile", icon: "edit", run: () => setEditing(true) },
              {
                text: "Delete profile",
                icon: "trash",
                // Only opens the question. The deletion itself is the dialog's run.
                run: () => setLeaving(true),
                isDanger: true,
              },
            ]}
          />
        </>
      )}
      {isLeaving && (
        <ConfirmDialog
          title="Delete Profile"
          confirm="Delete"
          confirming="Deleting..."
          failure="Delete failed. Try again."
          run={() =>
            orFailure(profileService.deleteProfile(profile.id), "Failed to delete profile")
          }
          onFailed={() => {
            // A failed deletion closes the dialog and leaves the member's page as it was, so
            // another try starts from the menu again.
            trackFamily("member_delete_failed");
            setLeaving(false);
          }}
          onClose={() => setLeaving(false)}
          onDone={({ message }) => {
            trackFamily("member_deleted");
            showSnackbar(message || "Profile deleted.", "success");
            // Replaces the history entry, so that going back doesn't lead to the page of a member
            // who no longer exists.
            navigate("/family", { replace: true });
          }}
        >
          Are you sure you want to delete <strong>{name}</strong>?
        </ConfirmDialog>
      )}
    </Box>
  );
}

/**
 * Every field is text, as the inputs need it. A null in the profile becomes "" here and turns back
 * into null in save.
 */
type Form = Record<"name" | "dateOfBirth" | "gender" | "relationship", string>;

/**
 * Mounted only while editing, so each opening starts from the profile as it is then, and
 * cancelling drops what was typed without further work.
 */
function ProfileForm({ profile, onSaved, onClose }: ProfileCardProps & { onClose(): void }) {
  // Worked out anew on each render, whereas the form takes it only as its first value. If the
  // profile changes meanwhile, the typed text stays and is compared with the new profile.
  const stored: Form = {
    name: profile.name,
    dateOfBirth: profile.date_of_birth ?? "",
    gender: profile.gender ?? "",
    relationship: profile.relationship ?? "",
  };
  const [form, setForm] = useState(stored);
  const [isSaving, setSaving] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  // Comparing the JSON works because both objects have their keys in the same order: change
  // overwrites a key that exists, which keeps its place. The name counts untrimmed here, so one
  // added space is already a change, though save will find none.
  const isChanged = JSON.stringify(form) !== JSON.stringify(stored);
  const { question } = useHalfDone("profile", isChanged, isSaving);
  // Takes the field first and the text later, so change("gender") can be handed directly to a
  // control. The updater form builds on the latest state, so two changes in one render don't undo
  // each other.
  const change = (field: keyof Form) => (text: string) =>
    setForm((last) => ({ ...last, [field]: text }));

  const save = () => {
    // The save button isn't disabled by isSaving here, so this is what stops a second press from
    // sending the changes twice.
    if (isSaving) return;
    // Only the name is trimmed. A name of nothing but spaces becomes "" and is refused on the next
    // line, before anything is compared.
    const typed: Form = { ...form, name: form.name.trim() };
    if (!typed.name) return showSnackbar("Name required.", "error");
    const fields = Object.keys(stored) as (keyof Form)[];
    // With "Asha" stored and "Asha " typed, the trimmed texts are equal, changed is empty, and the
    // form closes without a request.
    const changed = fields.filter((field) => typed[field] !== stored[field]);
    if (changed.length === 0) {
      showSnackbar("No changes to save.", "info");
      return onClose();
    }
    const changes: ProfileChanges = { profileId: profile.id };
    // Only changed fields are sent, and an emptied one goes as null, which tells "clear this" from
    // "leave this alone". Clearing just the date of birth of profile 7 gives { profileId: 7,
    // dateOfBirth: null }. The name can't become null, having been checked above.
    for (const field of changed) changes[field] = typed[field] || null;
    setSaving(true);
    latest.ask(
      orFailure(profileService.updateProfile(changes), "Failed to update profile"),
      (answer) => {
        // Comes before the answer is looked at, so that the form can be used again after a blocked
        // or refused save too.
        setSaving(false);
        // A blocked write is no failure: the form stays open with what was typed, and nothing is
        // said here.
        if (isWriteBlocked(answer)) return;
        if (answer.status !== "success")
          return showSnackbar(answer.message || "Failed to save. Try again.", "error");
        showSnackbar(answer.message || "Profile saved.", "success");
        // Reached only on success. Every other answer returns earlier and keeps the form open, so
        // the typed text isn't lost.
        onClose();
        onSaved();
      },
      // It has been made an answer.
      () => {},
    );
  };

  // The avatar follows the name while it is typed and falls back to the stored one while the field
  // is blank. The fields become inert during a save, because save has already taken its copy of
  // the form.
  return (
    <>
      <MemberAvatar member={{ ...profile, name: form.name.trim() || profile.name }} size={56} />
      {/* What is typed now would not be saved any more. */}
      <Box inert={isSaving} sx={fields}>
        <FormTextField
          label="Name"
          placeholder="Full name"
          autoFocus
          value={form.name}
          onChange={(event) => change("name")(event.target.value)}
        />
        <ChoiceField
          label="Gender"
          choices={GENDERS}
          emptyHint="Select gender"
          value={form.gender}
          onChange={change("gender")}
        />
        <DateInputWithPicker
          label="Date of birth"
          placeholder="DD/MM/YYYY"
          variant="outlined"
          fullWidth
          value={form.dateOfBirth}
          onChange={change("dateOfBirth")}
        />
        <ChoiceField
          label="Relationship"
          choices={RELATIONSHIP_OPTIONS}
          emptyHint="Select relationship"
          value={form.relationship}
          onChange={change("relationship")}
        />
      </Box>
      <Box sx={{ display: "flex", gap: 1, ml: "auto" }}>
        <Button variant="text" disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <SaveButton onUnreadable={(sentence) => showSnackbar(sentence, "error")} onClick={save}>
          Save
        </SaveButton>
      </Box>
      {question}
    </>
  );
}

/**
 * Wrapping lets the values, or the form's buttons, move to a line of their own when the card is
 * narrow.
 */
const card = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  display: "flex",
  flexWrap: "wrap",
  alignItems: "center",
  gap: 2,
  minHeight: 104,
  px: 2.5,
  py: 2,
  mb: 2,
});

/**
 * Shares the free width with the name, which has flex 2: of 500 pixels left, about 300 go to the
 * values and 200 to the name, as far as their contents allow.
 */
const values = { flex: 3, display: "flex", flexWrap: "wrap", columnGap: 4, rowGap: 1 };

/**
 * Two equal columns. The basis of 480 pixels makes the buttons wrap below the fields once both no
 * longer fit on one line.
 */
const fields = {
  flex: "1 1 480px",
  display: "grid",
  gridTemplateColumns: "1fr 1fr",
  gap: 2,
};
