/** A record's fields as its dialog's form, and the same as text to read. */
import Box from "@mui/material/Box";
import type { ReactNode } from "react";
import { isNoteBodyEmpty } from "../../../common/note-bodies";
import type { FamilyProfile } from "../../../common/records/family";
import { DateInputWithPicker } from "../fields/date-field";
import { ChoiceField, FormTextField } from "../fields/form-field";
import { EntityChipMultiSelect } from "../fields/record-picker";
import { formatCurrencyShort } from "../formats/money";
import { NoteRichTextEditor } from "../notes/note-rich-text-editor";
import { ProfileMultiSelect, ProfileSingleSelect } from "../people/member-pickers";
import { insuranceProfileNames, ReadOnlyMemberChips } from "../people/read-only-members";
import { InlineSensitiveName } from "../privacy/sensitive-data";
import {
  InsuranceDetailCurrency,
  InsuranceDetailIdentifier,
  InsuranceDetailText,
  InsuranceDetailValue,
  InsuranceFieldRow,
  InsuranceFormSection,
} from "./details";
import {
  type AnyField,
  type AnyForm,
  type AnyValues,
  type InputProps,
  isShown,
  type MemberField,
} from "./record-form";
import { displayOrDash, fmtIsoDate, parseOptionalNum } from "./values";

interface FieldsProps {
  form: AnyForm;
  draft: AnyValues;
  profiles: readonly FamilyProfile[];
  /** Other content in the notes needs another key. */
  notesKey: string;
}

interface RecordFieldsProps extends FieldsProps, InputProps<AnyValues> {
  isNew: boolean;
  /** The member's field that somebody came here for. */
  wanted?: string;
  /** The user wants to pick somebody who isn't among the members yet. */
  onCreateMember(field: MemberField): void;
  /** The user wants to go where a record is added that can't be picked yet. */
  onLeave(go: () => void): void;
}

export function RecordFields(props: RecordFieldsProps) {
  const { form, draft, profiles, change, notesKey, isNew } = props;
  return (
    <>
      {form.type && !isNew && <Control {...props} field={form.type} autoFocus={false} />}
      <Rows fields={form.fields} draft={draft}>
        {(field, isFirst) =>
          field.control?.({ draft, profiles, change }) ?? (
            <Control {...props} field={field} autoFocus={isFirst && !props.wanted} />
          )
        }
      </Rows>
      <InsuranceDetailValue
        label="Notes"
        value={
          <NoteRichTextEditor
            variant="compact"
            editable
            showPlaceholderOnlyWhenEmpty
            label="Notes"
            instanceKey={notesKey}
            value={draft.notes as string}
            onChange={(notes) => change({ notes })}
            placeholder={
              words(form.notesPlaceholder, draft) ?? "Anything important to remember goes here."
            }
          />
        }
      />
    </>
  );
}

export function RecordDetails({ form, draft, profiles, notesKey }: FieldsProps) {
  const { type, fields: filledIn, readFields = filledIn } = form;
  const fields = type ? readFields.toSpliced(1, 0, type) : readFields;
  return (
    <>
      {form.details?.({ draft, profiles }) ?? (
        <Rows fields={fields} draft={draft} isPlain={form.hasPlainDetails}>
          {(field) => (
            <InsuranceDetailValue
              label={field.shownAs ?? field.label}
              value={
                field.show?.(draft) ?? <Shown field={field} draft={draft} profiles={profiles} />
              }
            />
          )}
        </Rows>
      )}
      <InsuranceDetailValue
        label="Notes"
        value={
          isNoteBodyEmpty(draft.notes as string) ? (
            <InsuranceDetailText>—</InsuranceDetailText>
          ) : (
            <NoteRichTextEditor
              variant="compact"
              editable={false}
              instanceKey={notesKey}
              value={draft.notes as string}
            />
          )
        }
      />
    </>
  );
}

interface RowsProps {
  fields: AnyForm["fields"];
  draft: AnyValues;
  isPlain?: boolean;
  children(field: AnyField, isFirst: boolean): ReactNode;
}

function Rows({ fields, draft, isPlain, children }: RowsProps) {
  const rows = fields
    .map((row) => [row].flat() as AnyField[])
    .filter((row) => row.some(isShown(draft)));
  const sections: { title?: string; rows: AnyField[][] }[] = [];
  for (const row of rows) {
    const title = isPlain ? undefined : row[0]?.section;
    const last = sections.at(-1);
    if (title && last?.title === title) last.rows.push(row);
    else sections.push({ title, rows: [row] });
  }
  // In one list, so that a field stays the same one when another appears above it.
  return sections.flatMap((section) => {
    const drawn = section.rows.map((row) => (
      <Row key={row[0]?.label} fields={row} draft={draft}>
        {(field) => children(field, field === rows[0]?.[0])}
      </Row>
    ));
    if (!section.title) return drawn;
    return (
      <InsuranceFormSection key={section.title} title={section.title}>
        {drawn}
      </InsuranceFormSection>
    );
  });
}

interface RowProps {
  fields: AnyField[];
  draft: AnyValues;
  children(field: AnyField): ReactNode;
}

function Row(props: RowProps) {
  return (
    <InsuranceFieldRow>
      {props.fields.map((field) => (
        <Box
          key={field.label}
          // What is half typed there comes back with it.
          hidden={!isShown(props.draft)(field)}
          sx={field.width ? { "&&": { flex: `0 1 ${field.width}px` } } : {}}
        >
          {props.children(field)}
        </Box>
      ))}
    </InsuranceFieldRow>
  );
}

function words(
  text: string | ((draft: AnyValues) => string) | undefined,
  draft: AnyValues,
): string | undefined {
  return typeof text === "function" ? text(draft) : text;
}

function Control(props: RecordFieldsProps & { field: AnyField; autoFocus: boolean }) {
  const { field, draft, change, profiles, onCreateMember, autoFocus, isNew } = props;
  const placeholder = words(field.placeholder, draft);
  const common = {
    label: field.isOptional ? `${field.label} (optional)` : field.label,
    required: Boolean(field.required),
  };
  const isFixed = Boolean(field.fixed) && !isNew;
  if ("column" in field) {
    const { column } = field;
    const text = { ...common, value: draft[column] as string };
    const type = (typed: string) => change({ [column]: typed });
    if (field.kind === "choice")
      return (
        <ChoiceField {...text} choices={field.choices} emptyHint={placeholder} onChange={type} />
      );
    if (field.kind === "date")
      return <DateInputWithPicker {...text} onChange={type} variant="outlined" fullWidth />;
    return (
      <FormTextField
        {...text}
        autoFocus={autoFocus}
        disabled={isFixed}
        sx={isFixed ? fixedLook : undefined}
        placeholder={placeholder}
        helperText={isFixed && typeof field.fixed === "string" ? field.fixed : field.hint}
        onChange={(event) => type(event.target.value)}
        slotProps={{
          htmlInput: {
            maxLength: field.maxLength,
            inputMode: field.kind === "amount" || field.kind === "percent" ? "decimal" : undefined,
          },
        }}
      />
    );
  }
  const ids = draft[field.picked] as readonly number[];
  const pick = (picked: readonly number[]) => change({ [field.picked]: picked });
  if (field.kind === "records")
    return (
      <EntityChipMultiSelect
        {...common}
        items={field.records}
        getItemId={({ id }) => id}
        getPrimaryLabel={({ name }) => name}
        getSubtitle={({ subtitle }) => subtitle}
        getIcon={({ icon }) => icon}
        value={ids}
        onChange={pick}
        emptyHint={placeholder}
        emptyListPrimary={field.none.text}
        emptyListSubtitle={field.none.subtitle}
        emptyListIcon={field.none.icon}
        helperText={field.hint}
        markPrimary={field.markPrimary ?? false}
        createAction={
          field.createAction && {
            label: field.createAction.label,
            onClick: () => props.onLeave(field.createAction!.onClick),
          }
        }
      />
    );
  const members = { ...common, profiles, onCreateMember: () => onCreateMember(field) };
  if (field.kind === "member")
    return (
      <ProfileSingleSelect
        {...members}
        autoFocusField={props.wanted === field.picked}
        value={ids[0] ?? null}
        onChange={(id) => pick(id === null ? [] : [id])}
      />
    );
  return (
    <ProfileMultiSelect
      {...members}
      value={ids}
      onChange={pick}
      emptyHint={placeholder}
      markPrimary={field.markPrimary}
    />
  );
}

/** It is there to be read, and so is why it stays. */
const fixedLook = {
  "&& .Mui-disabled": { color: "text.secondary", WebkitTextFillColor: "currentcolor" },
};

function Shown(props: { field: AnyField; draft: AnyValues; profiles: readonly FamilyProfile[] }) {
  const { field, draft, profiles } = props;
  if ("column" in field) {
    const text = draft[field.column] as string;
    if (field.kind === "identifier")
      return <InsuranceDetailIdentifier>{text}</InsuranceDetailIdentifier>;
    if (field.kind === "amount") {
      const amount = parseOptionalNum(text);
      return (
        <InsuranceDetailCurrency>
          {amount === null ? "—" : formatCurrencyShort(amount)}
        </InsuranceDetailCurrency>
      );
    }
    return <InsuranceDetailText>{textOf(field, text)}</InsuranceDetailText>;
  }
  const ids = draft[field.picked] as readonly number[];
  if (field.kind === "records") {
    const linked = ids.flatMap((id) => field.records.find((record) => record.id === id) ?? []);
    // What couldn't be read isn't nothing.
    if (ids.length > 0 && field.records.length === 0)
      return <InsuranceDetailText>{field.none.text}</InsuranceDetailText>;
    if (field.markPrimary && linked.length > 0)
      return (
        <ReadOnlyMemberChips items={linked.map(({ id, name }) => ({ key: id, label: name }))} />
      );
    const names = linked.map(({ name }) => name);
    return <InsuranceDetailText>{displayOrDash(names.join(", "))}</InsuranceDetailText>;
  }
  if (field.kind === "member") return <LinkedMember profiles={profiles} id={ids[0]} />;
  return (
    <InsuranceDetailText>
      {insuranceProfileNames(profiles, ids, field.markPrimary)}
    </InsuranceDetailText>
  );
}

export function LinkedMember(props: { profiles: readonly FamilyProfile[]; id?: number }) {
  const member = props.profiles.find(({ id }) => id === props.id);
  if (member)
    return (
      <InsuranceDetailText>
        <InlineSensitiveName value={member.name} />
      </InsuranceDetailText>
    );
  return <InsuranceDetailText>{props.id === undefined ? "Unlinked" : "—"}</InsuranceDetailText>;
}

function textOf(field: AnyField, text: string): string {
  if (field.kind === "date") return fmtIsoDate(text);
  if (field.kind === "percent") return text.trim() ? `${text.trim()}%` : "—";
  if (field.kind === "choice")
    return field.choices.find(({ value }) => value === text)?.label ?? displayOrDash(text);
  return displayOrDash(text);
}
