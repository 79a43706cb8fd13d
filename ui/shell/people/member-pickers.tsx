/** Pick the family members that a record belongs to. The dialog brings the family and keeps the choice. */
import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import type { SxProps, Theme } from "@mui/material/styles";
import { useEffect, useRef, useState } from "react";
import type { FamilyProfile } from "../../../common/records/family";
import { byBaseLetters } from "../../../common/text";
import { ChipsField } from "../fields/chips-field";
import { FormTextField } from "../fields/form-field";
import { getDisplayValue } from "../privacy/masking";
import { usePrivacy } from "../privacy/privacy-provider";
import { together } from "../theme/together";

type Member = Pick<FamilyProfile, "id" | "name">;

/** Entries of the menu that are no members. */
const CREATE_FAMILY_MEMBER_VALUE = -1;
/**
 * Both special values share one number space with the members' ids, so neither may equal an id:
 * `choose` tests for them before it takes a number for a member.
 */
const UNLINKED_VALUE = -2;

/**
 * Sets the entry that creates a member apart from the names in both pickers.
 */
const createEntry = ({ custom }: Theme) => ({
  color: custom.config.colors.readable.primary,
  fontWeight: 600,
});

interface ProfileMultiSelectProps {
  label: string;
  profiles: readonly Member[];
  /** Their ids in the order in which they were picked; the first is the primary member. */
  value: readonly number[];
  /**
   * Receives the whole new list, not just the member who was added or removed.
   */
  onChange(ids: number[]): void;
  onCreateMember(): void;
  emptyHint?: string;
  /** The line under the field; `null` leaves it out. */
  helperText?: string | null;
  disabled?: boolean;
  readOnly?: boolean;
  required?: boolean;
  markPrimary?: boolean;
}

/**
 * The defaults are worked out from left to right, so `markPrimary` and `readOnly` must stay ahead
 * of `helperText`, whose default reads both. A caller's `null` is kept, since a default replaces
 * only undefined.
 */
export function ProfileMultiSelect({
  profiles,
  value,
  onChange,
  onCreateMember,
  emptyHint = "Select family members",
  markPrimary = true,
  readOnly = false,
  helperText = readOnly ? null : helperTextFor(markPrimary),
  ...field
}: ProfileMultiSelectProps) {
  // Members already picked are not offered again, which keeps an id from being added twice through
  // the menu.
  const unpicked = profiles.filter(({ id }) => !value.includes(id));
  // An id without a profile shows as its number, so the chip remains and can still be told apart.
  const nameOf = (id: number) => profiles.find((profile) => profile.id === id)?.name ?? String(id);
  return (
    <ChipsField
      {...field}
      readOnly={readOnly}
      emptyHint={emptyHint}
      helperText={helperText}
      value={value}
      nameOf={nameOf}
      onChange={onChange}
      markPrimary={markPrimary}
    >
      {(closeMenu) => [
        ...unpicked.map(({ id, name }) => (
          <MenuItem
            key={id}
            onClick={() => {
              closeMenu();
              // The new id goes to the end, which leaves the primary member as it was: picking 7
              // while the value is [4, 9] gives [4, 9, 7].
              onChange([...value, id]);
            }}
          >
            {name}
          </MenuItem>
        )),
        profiles.length > 0 && unpicked.length === 0 && (
          <MenuItem key="all" disabled>
            All members selected
          </MenuItem>
        ),
        profiles.length > 0 && <Divider key="divider" />,
        <MenuItem
          key="create"
          onClick={() => {
            // The menu closes first, so that it is not left open when the caller reacts, for
            // instance with a dialog.
            closeMenu();
            onCreateMember();
          }}
          sx={createEntry}
        >
          Create family member
        </MenuItem>,
      ]}
    </ChipsField>
  );
}

function helperTextFor(markPrimary: boolean): string {
  const several = "You can select multiple people.";
  return markPrimary ? `${several} The first is primary for family filtering.` : several;
}

function sortProfilesForSingleSelect<Profile extends Member>(
  profiles: readonly Profile[],
): Profile[] {
  // Sorts a copy, because `sort` works in place and the list belongs to the caller.
  return [...profiles].sort((a, b) => byBaseLetters.compare(a.name, b.name));
}

/** The member with whom a new account begins. */
export function defaultProfileSingleSelectValue(profiles: readonly Member[]): number | null {
  // The same order as in the menu, so the default is the first name offered there. An empty family
  // gives null, which the picker shows as "Unlinked".
  return sortProfilesForSingleSelect(profiles)[0]?.id ?? null;
}

interface ProfileSingleSelectProps {
  label: string;
  profiles: readonly Member[];
  /** Absent for "Unlinked". */
  value: number | null;
  onChange(id: number | null): void;
  onCreateMember(): void;
  disabled?: boolean;
  /** For the rows of a list: small, without a label of its own to see, and as private as the list. */
  inline?: boolean;
  /** Draws attention to itself once, for whoever came here to link the account. */
  autoFocusField?: boolean;
  sx?: SxProps<Theme>;
}

/**
 * Tells three cases apart. Null is a choice of its own and shows "Unlinked"; the id of a listed
 * member shows the name; an id that is not in `profiles`, perhaps because they have not loaded,
 * shows "Select" and gives the field an empty value, since it would match no entry of the menu.
 */
export function ProfileSingleSelect(props: ProfileSingleSelectProps) {
  const { label, profiles, value, onChange, onCreateMember, disabled, inline } = props;
  const { field, isMarked, unmark } = useAttention(props.autoFocusField, disabled);
  const chosen = profiles.find(({ id }) => id === value);
  const { isDataHidden } = usePrivacy();
  // The chosen name is masked only inside a list and while data is hidden; in a form it stays
  // readable, so that the user can check the choice.
  const name = chosen && getDisplayValue(chosen.name, "name", isDataHidden && inline === true);
  const shown = value === null ? "Unlinked" : (name ?? "Select");

  // Creating a member leaves the value untouched: the caller opens its own way of adding one and
  // sets the id afterwards. The unlinked entry is turned into null here, so its number does not
  // reach the caller.
  const choose = (picked: number) => {
    unmark();
    if (picked === CREATE_FAMILY_MEMBER_VALUE) onCreateMember();
    else onChange(picked === UNLINKED_VALUE ? null : picked);
  };

  return (
    <FormTextField
      ref={field}
      select
      label={inline ? undefined : label}
      disabled={disabled}
      value={value === null ? UNLINKED_VALUE : (chosen?.id ?? "")}
      onChange={(event) => choose(Number(event.target.value))}
      onPointerDown={unmark}
      slotProps={{
        select: {
          displayEmpty: true,
          // Draws the text worked out above instead of the menu entry's own, which carries the
          // masking and the word "Select". `displayEmpty` is needed for the latter, as the value
          // is then empty.
          renderValue: () => shown,
          SelectDisplayProps: inline ? { "aria-label": label } : undefined,
          MenuProps: { slotProps: { paper: { sx: { maxHeight: 320 } } } },
        },
      }}
      sx={together(inline && compact, isMarked && marked, props.sx)}
    >
      {sortProfilesForSingleSelect(profiles).map(({ id, name }) => (
        <MenuItem key={id} value={id} dense={inline}>
          {name}
        </MenuItem>
      ))}
      <MenuItem value={UNLINKED_VALUE} dense={inline}>
        Unlinked
      </MenuItem>
      <Divider />
      <MenuItem value={CREATE_FAMILY_MEMBER_VALUE} dense={inline} sx={createEntry}>
        Create family member
      </MenuItem>
    </FormTextField>
  );
}

/** Shortly after the dialog has opened the field comes into view, takes the focus and stands out. */
function useAttention(isWanted = false, disabled = false) {
  const field = useRef<HTMLDivElement>(null);
  const [isMarked, setMarked] = useState(false);
  // Remembers that the field has had its moment. A ref is enough because nothing drawn depends on
  // it, and it survives the effect's reruns when `disabled` changes.
  const hadIt = useRef(false);
  useEffect(() => {
    // Once attention is no longer wanted the memory is cleared, so a later request works again.
    if (!isWanted) {
      hadIt.current = false;
      setMarked(false);
    }
    // A disabled field could not take the focus, so the effect waits and runs again when
    // `disabled` turns false.
    if (!isWanted || disabled || hadIt.current) return;
    // The flag is set inside the timer, not when it starts: if the field is disabled after 100 ms,
    // the cleanup cancels the timer, nothing counts as done, and a full 200 ms begins when it is
    // enabled again.
    const timer = setTimeout(() => {
      hadIt.current = true;
      field.current?.scrollIntoView({ behavior: "smooth", block: "center" });
      // The ref holds the outer element, while the part of a MUI select that takes the focus is
      // the combobox inside it. `preventScroll` keeps the focus from jumping there and cutting
      // short the smooth scrolling.
      field.current?.querySelector<HTMLElement>("[role=combobox]")?.focus({ preventScroll: true });
      setMarked(true);
    }, 200);
    return () => clearTimeout(timer);
  }, [isWanted, disabled]);
  // Takes away only the highlight, at the first press or choice; the memory stays, so the field
  // does not light up again.
  return { field, isMarked, unmark: () => setMarked(false) };
}

const marked = {
  "& .MuiFormLabel-root": { color: "primary.main" },
  "& .MuiOutlinedInput-notchedOutline": { borderColor: "primary.main", borderWidth: 2 },
};

/**
 * Height is set along with the minimum height to hold a list row at 32 pixels.
 */
const compact = ({ palette, typography }: Theme) => ({
  minWidth: 180,
  maxWidth: 280,
  "& .MuiInputBase-root": { minHeight: 32, height: 32 },
  "& .MuiInputBase-input": { fontSize: typography.body2.fontSize, fontWeight: 700 },
  "& .MuiOutlinedInput-notchedOutline": { borderColor: palette.divider },
});
