/** A made-up kind of record that has a field of each sort. */
import Button from "@mui/material/Button";
import { useState } from "react";
import type { EntityLink, HouseholdRecord } from "../../common/records/household";
import type { RecordResult } from "../../common/records/results";
import type { RecordDialogMode } from "../../ui/shell/records/open-record";
import { RecordDialog } from "../../ui/shell/records/record-dialog";
import type { RecordForm } from "../../ui/shell/records/record-form";
import { linkedMembers, linksTo } from "../../ui/shell/records/values";
import { answering, request } from "./bridge";
import { family } from "./family";
import type { Sample } from "./page";
import { State, States } from "./state";

/**
 * The form's fields refer to these properties by name through `column`, so renaming one means
 * changing the form as well.
 */
interface Locker extends HouseholdRecord {
  bank_name: string | null;
  locker_number: string | null;
  size: string | null;
  current_balance: number | null;
  yearly_rise: number | null;
  rented_on: string | null;
}

/**
 * Links to members travel beside the locker, not inside it, and `read` joins the two for the form.
 */
interface LockerEntry {
  locker: Locker;
  links: EntityLink[];
}

/**
 * The size " Large" has a leading space and a capital, so it isn't literally equal to the choice
 * "large". Owners are linked as 2, then 1, so their order differs from the order of ids.
 */
const stored: LockerEntry = {
  locker: {
    id: 7,
    display_name: "Canara Bank locker",
    bank_name: "Canara Bank",
    locker_number: "C-0412-77",
    size: " Large",
    current_balance: 125000,
    yearly_rise: 7.25,
    rented_on: "2024-03-12",
    notes: "Two keys.\n\nOne is with Savitri.",
    created_at: "2025-06-15 10:00:00",
    updated_at: "2025-06-15 10:00:00",
  },
  links: linksTo([2, 1], "owner"),
};

// All three return the same stored entry, whatever was sent. A save succeeds, but opening the
// locker again shows the original values.
answering({
  "lockers.get": () => ({ success: true, ...stored }),
  "lockers.create": () => ({ success: true, ...stored }),
  "lockers.update": () => ({ success: true, ...stored }),
});

/** As a facade turns a failed call into an answer. */
async function ask(operation: string, ...args: unknown[]): Promise<RecordResult<LockerEntry>> {
  // The await inside the try matters: returning the bare promise would let a rejection pass the
  // catch and reach the dialog as an exception.
  try {
    // The third argument is false for lockers.get and true for creating and updating.
    return (await request(
      operation,
      args,
      operation !== "lockers.get",
    )) as RecordResult<LockerEntry>;
  } catch (error) {
    return { success: false, error: (error as Error).message };
  }
}

/**
 * The second type parameter lists the picked fields, and each of them needs a list in `start`, an
 * entry in `fields` and a value from `read`. Columns start as text, even the amount and the
 * percentage, while picked fields start as empty lists.
 */
const lockerForm: RecordForm<Locker, "owners" | "nominee" | "vehicles", LockerEntry> = {
  called: "bank locker",
  calledShort: "locker",
  texts: () => ({ add: "Add bank locker", edit: "Edit bank locker", added: "Bank locker added." }),
  start: {
    bank_name: "",
    locker_number: "",
    size: "small",
    current_balance: "",
    yearly_rise: "",
    rented_on: "",
    owners: [],
    nominee: [],
    vehicles: [],
  },
  fields: [
    [
      {
        kind: "text",
        column: "display_name",
        label: "Display name",
        placeholder: "e.g. Locker for the jewellery",
        required: "Please enter a display name.",
      },
      { kind: "text", column: "bank_name", label: "Bank name", placeholder: "e.g. Canara Bank" },
    ],
    [
      {
        kind: "choice",
        column: "size",
        label: "Size",
        choices: [
          { value: "small", label: "Small" },
          { value: "large", label: "Large" },
        ],
      },
      {
        kind: "amount",
        column: "current_balance",
        label: "Current balance",
        placeholder: "125000",
      },
    ],
    [
      { kind: "date", column: "rented_on", label: "Rented on" },
      {
        kind: "percent",
        column: "yearly_rise",
        label: "Yearly rise (%)",
        placeholder: "5",
        // Receives the form's current values. A new locker starts as "small", so the yearly rise
        // stays hidden until "large" is chosen.
        isShown: ({ size }) => size === "large",
      },
    ],
    { kind: "identifier", column: "locker_number", label: "Locker number" },
    {
      kind: "members",
      picked: "owners",
      label: "Owners",
      placeholder: "Select owners",
      required: "Please select at least one owner.",
    },
    { kind: "member", picked: "nominee", label: "Nominee" },
    {
      kind: "records",
      picked: "vehicles",
      label: "Vehicles",
      section: "Papers inside",
      placeholder: "Select vehicles",
      hint: "Optional. Link vehicles whose papers lie there.",
      records: [{ id: 1, name: "Maruti Swift", subtitle: "KA 01 AB 1234", icon: "car" }],
      none: { text: "No vehicles yet", icon: "car" },
      markPrimary: true,
      createAction: { label: "Add vehicle", onClick: () => {} },
    },
  ],
  load: (id) => ask("lockers.get", id),
  // Only the owners come from the entry's links. The nominee is always member 3 and the vehicle
  // always 1, so both fields have something to show; even the single nominee is given as a list.
  read: ({ locker, links }) => [
    locker,
    { owners: linkedMembers(links, "owner"), nominee: [3], vehicles: [1] },
  ],
  // The link type "owner" must match the one `read` filters by, or saved owners would not be found
  // again.
  create: (locker, { owners }) => ask("lockers.create", locker, linksTo(owners, "owner")),
  update: (id, locker, { owners }) => ask("lockers.update", id, locker, linksTo(owners, "owner")),
};

function Content() {
  // Null means no dialog. Otherwise the object is spread into RecordDialog, so its keys must be
  // named like the props; adding leaves recordId out.
  const [shown, show] = useState<{ mode: RecordDialogMode; recordId?: number } | null>(null);
  // `family` is changed in place, so setting the same array again would not make React redraw.
  // Each refresh therefore makes a new copy.
  const [profiles, setProfiles] = useState([...family]);
  return (
    <States>
      <State name="Dialog">
        <Button variant="outlined" onClick={() => show({ mode: "add" })}>
          Add a locker
        </Button>
        <Button variant="outlined" onClick={() => show({ mode: "view", recordId: 7 })}>
          View the locker
        </Button>
        <Button variant="outlined" onClick={() => show({ mode: "edit", recordId: 7 })}>
          Edit the locker
        </Button>
      </State>
      {shown && (
        <RecordDialog
          form={lockerForm}
          {...shown}
          profiles={profiles}
          onProfilesRefresh={async () => setProfiles([...family])}
          onSaved={() => {}}
          onClose={() => show(null)}
        />
      )}
    </States>
  );
}

export const sample: Sample = { title: "Records", Content };
