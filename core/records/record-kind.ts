/**
 * How one kind of household record is written down: everything that differs from the other kinds.
 * They are stored by one store (`record-store.ts`) and served by one service (`record-service.ts`).
 */
import type { RecordTable } from "../../common/records/documents";
import type {
  EntityLink,
  HouseholdRecord,
  PropertyLink,
  VehicleLink,
} from "../../common/records/household";
import type { AmountName } from "../../common/records/net-worth";

/** What a record can be joined to, under the names that the window knows the lists by. */
export interface LinkLists {
  links?: EntityLink[];
  vehicleLinks?: VehicleLink[];
  propertyLinks?: PropertyLink[];
}

export interface LinkTable {
  table: string;
  /** Its column with the record's id. */
  record: string;
  /** Its column with the id at the other end. */
  to: "profile_id" | "vehicle_id" | "property_id";
}

/** A record as it is stored: without blanks around its texts, and null for what wasn't filled in. */
export type StoredFields<Row extends HouseholdRecord> = Omit<
  Row,
  "id" | "created_at" | "updated_at"
>;

/** What the kind has besides the columns that every record has. */
export type OwnColumn<Row extends HouseholdRecord> = Exclude<keyof Row, keyof HouseholdRecord> &
  string;

/** What a record adds to the household's balance, in rupees. */
export interface Worth {
  name: AmountName;
  value: number;
}

export interface RecordKind<
  Key extends string,
  Row extends HouseholdRecord,
  Links extends LinkLists,
> {
  table: RecordTable;
  /** "vehicle" in `{ vehicle, links }`, in `{ vehicles }` and in `createVehicle`. */
  key: Key;
  called: {
    one: string;
    all: string;
    /** What is said when a delete fails, if it isn't "Unable to delete vehicle." */
    undeleted?: string;
  };
  /** A word is never null, a text is when it is blank. */
  columns: { [Column in OwnColumn<Row>]: "word" | "text" | "number" };
  /** In the order in which the window sends them. */
  links: { [Name in keyof Links]-?: LinkTable };
  worth(record: Row, moment: Date): Worth;
  /** The first rule that is broken, as a sentence. That there is a name has been checked. */
  check?(record: StoredFields<Row>, links: Links): string | undefined;
  /** What is stored in place of what was sent. */
  settle?(record: StoredFields<Row>, links: Links): [StoredFields<Row>, Links];
  /** Why the record can't go yet. */
  neededBy?(id: number): string | undefined;
}

export type Entry<
  Key extends string,
  Row extends HouseholdRecord,
  Links extends LinkLists,
> = Record<Key, Row> & Links;

/** The rule for amounts that needn't be given. */
export function negative(amount: number | null, name: string): string | undefined {
  return amount !== null && !(amount >= 0) ? `${name} cannot be negative.` : undefined;
}
