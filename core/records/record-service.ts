/** What the window can do with the records of one kind; every outcome is an answer. */
import type { HouseholdRecord, RecordFields } from "../../common/records/household";
import type { CommandResult, RecordResult } from "../../common/records/results";
import { capitalized } from "../../common/text";
import { answering, Refusal } from "../app/refusal";
import { isUniqueViolation } from "../store/violations";
import type { Entry, LinkLists, RecordKind, StoredFields } from "./record-kind";
import { RecordStore } from "./record-store";

/**
 * "property" becomes "properties" and "loan" becomes "loans". The code below forms the same plural
 * for the names at run time, and the two must agree: the cast at its end would hide a difference.
 */
type Plural<Key extends string> = Key extends `${infer Stem}y` ? `${Stem}ies` : `${Key}s`;

/** `listVehicles`, `getVehicle`, `createVehicle`, `updateVehicle` and `deleteVehicle`. */
export type RecordRequests<
  Key extends string,
  Row extends HouseholdRecord,
  Links extends LinkLists,
> = {
  [Name in `list${Capitalize<Plural<Key>>}`]: () => RecordResult<
    Record<Plural<Key>, Entry<Key, Row, Links>[]>
  >;
} & { [Name in `get${Capitalize<Key>}`]: (id: number) => RecordResult<Entry<Key, Row, Links>> } & {
  [Name in `create${Capitalize<Key>}`]: (
    record: RecordFields<Row>,
    ...links: object[][]
  ) => RecordResult<Entry<Key, Row, Links>>;
} & {
  [Name in `update${Capitalize<Key>}`]: (
    id: number,
    record: RecordFields<Row>,
    ...links: object[][]
  ) => RecordResult<Entry<Key, Row, Links>>;
} & { [Name in `delete${Capitalize<Key>}`]: (id: number) => CommandResult };

/**
 * Builds the functions from the kind's key, so a kind needs no service of its own. Reads go
 * straight to the store; create and update share one path through the checks.
 */
export function recordRequests<
  Key extends string,
  Row extends HouseholdRecord,
  Links extends LinkLists,
>(kind: RecordKind<Key, Row, Links>): RecordRequests<Key, Row, Links> {
  const store = new RecordStore(kind);
  const { one, all, undeleted = `Unable to delete ${one}.` } = kind.called;
  const name = capitalized(kind.key);
  // Only the y is replaced here, "property" to "propertie", and the s is added to every key.
  const plural = `${kind.key.replace(/y$/, "ie")}s`;

  // Turns a record that isn't there into a refusal, so that get, update and delete say it in the
  // same words.
  const found = <Answer>(answer: Answer | undefined): Answer => {
    if (answer) return answer;
    throw new Refusal(`${capitalized(one)} not found.`);
  };

  // The order counts: texts are tidied, then the name and the kind's rules are checked, then the
  // kind settles what is stored, and only then is anything written. So "check" sees the links as
  // they were sent, before "settle" drops some.
  function save(
    doing: "create" | "update",
    given: RecordFields<Row>,
    lists: object[][],
    write: (record: StoredFields<Row>, links: Links) => Entry<Key, Row, Links> | undefined,
  ) {
    return answering(`Unable to ${doing} ${one}. Please try again.`, () => {
      const names = Object.keys(kind.links);
      // Lists come by position and get their names here: for a loan the first is "links", the
      // second "vehicleLinks", the third "propertyLinks".
      const links = Object.fromEntries(names.map((name, at) => [name, lists[at]])) as LinkLists;
      const record = tidied(kind, given);
      const broken = record.display_name
        ? kind.check?.(record, links as Links)
        : "Please enter a display name.";
      if (broken) throw new Refusal(broken);
      const settled = kind.settle?.(record, links as Links) ?? ([record, links as Links] as const);
      try {
        // An update of a missing record writes nothing and gives undefined, which is refused here;
        // the catch below passes that refusal on.
        return found(write(...settled));
      } catch (error) {
        // Two records of a kind with one name are noticed by the database, not looked up before.
        if (!isUniqueViolation(error)) throw error;
        const article = /^[aeiou]/.test(one) ? "An" : "A";
        throw new Refusal(`${article} ${one} with this display name already exists.`);
      }
    });
  }

  return {
    [`list${capitalized(plural)}`]: () =>
      answering(`Unable to load ${all}.`, () => ({ [plural]: store.list() })),
    [`get${name}`]: (id: number) =>
      answering(`Unable to load ${one}.`, () => found(store.find(id))),
    [`create${name}`]: (record: RecordFields<Row>, ...lists: object[][]) =>
      save("create", record, lists, (fields, links) => store.create(fields, links)),
    [`update${name}`]: (id: number, record: RecordFields<Row>, ...lists: object[][]) =>
      save("update", record, lists, (fields, links) => store.update(id, fields, links)),
    [`delete${name}`]: (id: number) =>
      answering(undeleted, () => {
        // A false from the store becomes undefined, the sign for "not found".
        found(store.delete(id) || undefined);
        return {};
      }),
  } as RecordRequests<Key, Row, Links>;
}

/**
 * Goes by the kind's columns, not by what was given: other fields are dropped, and a column that
 * is missing becomes null.
 */
function tidied<Key extends string, Row extends HouseholdRecord, Links extends LinkLists>(
  kind: RecordKind<Key, Row, Links>,
  given: RecordFields<Row>,
): StoredFields<Row> {
  const columns = { display_name: "word", ...kind.columns, notes: "text" };
  const fields = Object.entries(columns).map(([column, holds]) => {
    const value = (given as Record<string, string | number | null | undefined>)[column] ?? null;
    if (holds === "number") return [column, value];
    // A blank text ends as null, a blank word as "". For display_name, that empty word is what the
    // check for a name then catches.
    const text = (value as string | null)?.trim() ?? "";
    return [column, holds === "text" ? text || null : text];
  });
  return Object.fromEntries(fields);
}
