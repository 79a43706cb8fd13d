/**
 * One kind of household record as its dialog needs it: a table of words, fields and operations. What
 * all dialogs have in common (`record-dialog.tsx`) is written once and holds for each of them.
 *
 *     const vehicleForm: RecordForm<VehicleAsset, "owners", VehicleEntry> = {
 *       called: "vehicle",
 *       texts: () => ({ add: "Add car", edit: "Edit car", added: "Car added." }),
 *       start: { vehicle_type: "car", registration_number: "", … owners: [] },
 *       fields: [
 *         [
 *           { kind: "text", column: "display_name", label: "Display name", required: "Please …" },
 *           { kind: "amount", column: "current_value", label: "Current value" },
 *         ],
 *         { kind: "members", picked: "owners", label: "Owners", required: "Please …" },
 *       ],
 *       load: vehicleAssetService.getVehicle,
 *       read: ({ vehicle, links }) => [vehicle, { owners: linkedMembers(links, "owner") }],
 *       create: (vehicle, { owners }) => vehicleAssetService.createVehicle(vehicle, linksTo(…)),
 *       update: (id, vehicle, { owners }) => …,
 *     };
 */
import type { ReactNode } from "react";
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import {
  EMPTY_NOTE_DOC_JSON,
  normalizeNoteBodyForEditor,
  noteBodyForStorage,
} from "../../../common/note-bodies";
import type { FamilyProfile } from "../../../common/records/family";
import type { HouseholdRecord } from "../../../common/records/household";
import type { RecordResult } from "../../../common/records/results";
import { inSentence } from "../../../common/text";
import type { RecordEvent } from "../analytics";
import type { Choice } from "../fields/form-field";
import type { IconName } from "../icons";
import { numToField, parseOptionalNum } from "./values";

type Column<Row> = Exclude<keyof Row, "id" | "created_at" | "updated_at"> & string;

/** What stands in the fields: texts as typed, and ids in the order in which they were picked. */
export type Draft<Row, Picked extends string = never> = {
  [Name in Column<Row>]: string;
} & { [Name in Picked]: readonly number[] };

export type StoredRecord = Omit<HouseholdRecord, "display_name">;

/** What is sent to save a record. It always has a name. */
type SentFields<Row> = { [Name in Column<Row>]?: Row[Name & keyof Row] | null } & {
  [Name in Column<Row> & ("display_name" | "member_name")]: string;
};

export interface RecordForm<
  Row extends StoredRecord,
  Picked extends string,
  Entry extends object,
  Values = Draft<Row, Picked>,
> {
  /** "bank account": the word in its messages. */
  called: string;
  /** "account": the word on its buttons, if it is another. */
  calledShort?: string;
  /** The button that saves, if not "Save account" and "Update account". */
  saves?: { add: string; edit: string };
  /** `updated` if it isn't "Bank account updated." */
  texts(draft: Values): { add: string; edit: string; added: string; updated?: string };
  /** The usage event that tells of a new record, or that there is none. */
  event?(draft: Values): RecordEvent;
  /** What the record is called by, if it isn't its display name. */
  name?(draft: Values): ReactNode;
  /** What stands in the fields of a new record. */
  start: Omit<Values, "display_name" | "notes">;
  /** What the record is: settled before it is added, and free to change when it is edited. */
  type?: Field<Row, Picked, Values>;
  /** From top to bottom; those of a list stand side by side. The notes follow by themselves. */
  fields: readonly (Field<Row, Picked, Values> | readonly Field<Row, Picked, Values>[])[];
  /** The same in the order in which they are read, if it is another. */
  readFields?: RecordForm<Row, Picked, Entry, Values>["fields"];
  notesPlaceholder?: string | ((draft: Values) => string);

  load(id: number): Promise<RecordResult<Entry>>;
  /** The record of an answer, and whatever its columns don't say as the fields need it. */
  read(entry: Entry): [record: Row, others: Partial<Values> & Pick<Values, Picked & keyof Values>];
  create(record: SentFields<Row>, draft: Values): Promise<RecordResult | WriteBlockedReply>;
  update(
    id: number,
    record: SentFields<Row>,
    draft: Values,
  ): Promise<RecordResult | WriteBlockedReply>;

  /**
   * Keeps fields in step that depend on each other, after each change by the user. `opened` is what stood
   * there before the first one.
   */
  follow?(draft: Values, last: Values, opened: Values): Values;
  /** Fills in, before anything is checked, what follows from the rest. */
  complete?(draft: Values): Values;
  /** The first rule that is broken, as a sentence. Required fields have been checked. */
  check?(draft: Values): string | undefined;
  /** The columns that aren't simply what stands in a field. */
  columns?(draft: Values): Partial<SentFields<Row>>;
  /** Leaves the sections' titles to those who fill it in. */
  hasPlainDetails?: true;
  /** Stands with the title of a record that is looked at. */
  beside?(draft: Values): ReactNode;
  /** Shows the record in place of the fields' own values; the notes follow by themselves. */
  details?(props: Omit<InputProps<Values>, "change">): ReactNode;
}

export type Field<Row, Picked extends string, Values = Draft<Row, Picked>> = FieldTraits<Values> &
  (
    | { kind: "text" | "identifier" | "amount" | "percent" | "date"; column: Column<Row> }
    | { kind: "choice"; column: Column<Row>; choices: readonly Choice[] }
    | { kind: "members"; picked: Picked; markPrimary?: boolean }
    /** One member at most. */
    | { kind: "member"; picked: Picked }
    | ({
        kind: "records";
        picked: Picked;
        markPrimary?: boolean;
        /** Leaves the page, after a question when something was changed. */
        createAction?: { label: string; onClick(): void };
      } & LinkChoices)
  );

interface FieldTraits<Values> {
  label: string;
  placeholder?: string | ((draft: Values) => string);
  /** Marks the field. A sentence is said when nothing stands there. */
  required?: true | string;
  /** Says in the field's label that it may stay empty. */
  isOptional?: true;
  /** The record is known by it, so that it stays once there is one. A line can say so. */
  fixed?: true | string;
  /** A line under the field. */
  hint?: string;
  /** A title above it, and above the rows that follow with the same one. */
  section?: string;
  /** In pixels; the others of its row share the rest. */
  width?: number;
  isShown?(draft: Values): boolean;
  /** In characters; nothing more can be typed. */
  maxLength?: number;
  /** Takes the place of the field's own control. */
  control?(props: InputProps<Values>): ReactNode;
  /** What stands over the value to be read, if it isn't the label. */
  shownAs?: string;
  /** Takes the place of its own way to show the value. */
  show?(draft: Values): ReactNode;
}

export interface InputProps<Values> {
  draft: Values;
  profiles: readonly FamilyProfile[];
  change(changes: Partial<Values>): void;
}

/** The records that can be linked. */
export interface LinkChoices {
  records: readonly { id: number; name: string; subtitle?: ReactNode; icon: IconName }[];
  /** Said while there are none. */
  none: { text: string; subtitle?: string; icon: IconName };
}

/** The frame knows a form only by its names, so it looks at every kind in the same way. */
export type AnyValues = Record<string, string | readonly number[]>;
// biome-ignore lint/suspicious/noExplicitAny: each form has types of its own
export type AnyForm = RecordForm<any, any, any, any>;
// biome-ignore lint/suspicious/noExplicitAny: as its form
export type AnyField = Field<any, any, any>;

export type MemberField = Extract<AnyField, { kind: "members" | "member" }>;

export function emptyDraft(form: AnyForm): AnyValues {
  return { display_name: "", notes: EMPTY_NOTE_DOC_JSON, ...form.start };
}

/** A stored record as its fields show it. */
export function draftOf(form: AnyForm, entry: object): AnyValues {
  const [record, others] = form.read(entry);
  const draft = emptyDraft(form);
  for (const column of Object.keys(draft)) {
    const stored = record[column];
    if (typeof stored === "number") draft[column] = numToField(stored);
    else if (typeof stored === "string") draft[column] = stored;
    else if (!Array.isArray(draft[column])) draft[column] = "";
  }
  for (const field of allFields(form)) {
    if (field.kind !== "choice") continue;
    // Older records can say it in other letters, or say something that isn't offered.
    const stored = String(draft[field.column]).trim().toLowerCase();
    const isOffered = field.choices.some(({ value }) => value === stored);
    draft[field.column] = isOffered ? stored : form.start[field.column];
  }
  return { ...draft, notes: normalizeNoteBodyForEditor(record.notes), ...others };
}

function allFields(form: AnyForm): AnyField[] {
  return [form.type ?? [], form.fields].flat(2) as AnyField[];
}

export const isShown = (draft: AnyValues) => (field: AnyField) => field.isShown?.(draft) ?? true;

/** Why the record can't be saved as it stands there. */
export function problemOf(form: AnyForm, draft: AnyValues): string | undefined {
  const fields = allFields(form).filter(isShown(draft));
  const missing = fields.find(
    (field) => typeof field.required === "string" && isEmpty(standsIn(field, draft)),
  );
  if (missing) return missing.required as string;
  const ownRule = form.check?.(draft);
  if (ownRule) return ownRule;
  const unreadable = fields.find((field) => {
    const value = standsIn(field, draft);
    return isNumber(field) && !isEmpty(value) && parseOptionalNum(value as string) === null;
  });
  return unreadable && `Please enter a valid number for ${inSentence(unreadable.label)}.`;
}

function standsIn(field: AnyField, draft: AnyValues) {
  return draft["column" in field ? field.column : field.picked] ?? "";
}

function isEmpty(value: string | readonly number[]): boolean {
  return (typeof value === "string" ? value.trim() : value).length === 0;
}

const isNumber = ({ kind }: AnyField) => kind === "amount" || kind === "percent";

/** What is sent to save it: no value for a field that is empty or isn't shown. */
export function recordOf(form: AnyForm, draft: AnyValues): Parameters<AnyForm["create"]>[0] {
  const record = {} as Record<string, unknown> & Parameters<AnyForm["create"]>[0];
  const columns = allFields(form).filter((field) => "column" in field);
  for (const { column } of columns) record[column] = null;
  for (const field of columns.filter(isShown(draft))) {
    const text = String(draft[field.column]);
    record[field.column] = isNumber(field) ? parseOptionalNum(text) : text.trim() || null;
  }
  record.notes = noteBodyForStorage(String(draft.notes));
  return Object.assign(record, form.columns?.(draft));
}
