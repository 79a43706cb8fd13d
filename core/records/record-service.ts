/** What the window can do with the records of one kind; every outcome is an answer. */
import type { HouseholdRecord, RecordFields } from "../../common/records/household";
import type { CommandResult, Failure, RecordResult } from "../../common/records/results";
import { logger } from "../app/log";
import { isUniqueViolation } from "../store/unique-violation";
import type { Entry, LinkLists, RecordKind, StoredFields } from "./record-kind";
import { RecordStore } from "./record-store";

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

export function recordRequests<
  Key extends string,
  Row extends HouseholdRecord,
  Links extends LinkLists,
>(kind: RecordKind<Key, Row, Links>): RecordRequests<Key, Row, Links> {
  const store = new RecordStore(kind);
  const { one, all, undeleted = `Unable to delete ${one}.` } = kind.called;
  const notFound = failure(`${capitalized(one)} not found.`);
  const plural = `${kind.key.replace(/y$/, "ie")}s`;

  /** The database's own words go to the log only. */
  function attempt<Payload extends object>(
    sentence: string,
    work: () => RecordResult<Payload>,
  ): RecordResult<Payload> {
    try {
      return work();
    } catch (error) {
      if (isUniqueViolation(error)) {
        const article = /^[aeiou]/.test(one) ? "An" : "A";
        return failure(`${article} ${one} with this display name already exists.`);
      }
      logger.error(sentence, error);
      return failure(sentence);
    }
  }

  function save(
    doing: "create" | "update",
    given: RecordFields<Row>,
    lists: object[][],
    write: (record: StoredFields<Row>, links: Links) => Entry<Key, Row, Links> | undefined,
  ) {
    return attempt(`Unable to ${doing} ${one}. Please try again.`, () => {
      const names = Object.keys(kind.links);
      const links = Object.fromEntries(
        names.map((name, at) => [name, lists[at]]),
      ) as LinkLists as Links;
      const record = tidied(kind, given);
      if (!record.display_name) return failure("Please enter a display name.");
      const broken = kind.check?.(record, links);
      if (broken) return failure(broken);
      const stored = write(...(kind.settle?.(record, links) ?? ([record, links] as const)));
      return stored ? { success: true, ...stored } : notFound;
    });
  }

  const name = capitalized(kind.key);
  return {
    [`list${capitalized(plural)}`]: () =>
      attempt(`Unable to load ${all}.`, () => ({ success: true, [plural]: store.list() })),
    [`get${name}`]: (id: number) =>
      attempt(`Unable to load ${one}.`, () => {
        const found = store.find(id);
        return found ? { success: true, ...found } : notFound;
      }),
    [`create${name}`]: (record: RecordFields<Row>, ...lists: object[][]) =>
      save("create", record, lists, (fields, links) => store.create(fields, links)),
    [`update${name}`]: (id: number, record: RecordFields<Row>, ...lists: object[][]) =>
      save("update", record, lists, (fields, links) => store.update(id, fields, links)),
    [`delete${name}`]: (id: number) =>
      attempt(undeleted, () => {
        const { wasThere, refusal } = store.delete(id);
        if (refusal) return failure(refusal);
        return wasThere ? { success: true } : notFound;
      }),
  } as RecordRequests<Key, Row, Links>;
}

function tidied<Key extends string, Row extends HouseholdRecord, Links extends LinkLists>(
  kind: RecordKind<Key, Row, Links>,
  given: RecordFields<Row>,
): StoredFields<Row> {
  const columns = { display_name: "word", ...kind.columns, notes: "text" };
  const fields = Object.entries(columns).map(([column, holds]) => {
    const value = (given as Record<string, string | number | null | undefined>)[column] ?? null;
    if (holds === "number") return [column, value];
    const text = (value as string | null)?.trim() ?? "";
    return [column, holds === "text" ? text || null : text];
  });
  return Object.fromEntries(fields);
}

function failure(error: string): Failure {
  return { success: false, error };
}

function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
