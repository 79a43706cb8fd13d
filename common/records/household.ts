/**
 * What all records of the household have in common: how they are stored, how they belong to family
 * members, and how each product's records are summed up by family account.
 */

/** A record that the user keeps under a name of his own. */
export interface HouseholdRecord {
  id: number;
  /** Unique among the records of its kind. */
  display_name: string;
  /** A rich-text document as JSON text. */
  notes: string | null;
  created_at: string;
  updated_at: string;
}

/** What the window sends to save a record: its name, and whatever else is filled in. */
export type RecordFields<Row extends HouseholdRecord> = { display_name: string } & {
  [Column in Exclude<keyof Row, "id" | "display_name" | "created_at" | "updated_at">]?:
    | Row[Column]
    | null;
};

export type EntityRole = "holder" | "investor" | "insured" | "nominee" | "borrower" | "owner";

/** Joins a record to a family member. The first link of the deciding role is the primary one. */
export interface EntityLink {
  profile_id: number;
  role: EntityRole;
  /** From 0, in the order in which the user picked the members. */
  display_order: number;
}

export interface VehicleLink {
  vehicle_id: number;
  display_order: number;
}

export interface PropertyLink {
  property_id: number;
  display_order: number;
}

/** One family account in a product's summary, with the records that belong to it. */
export type AccountSummaryBucket<Records extends object = object> = Records & {
  /** The member's profile id in digits, or "NON_LINKED". */
  identifier: string;
  type: "ACCOUNT_PROFILE" | "NON_LINKED";
  name: string;
  /** `pan` and `email` come with mutual funds and stocks only; "NON_LINKED" has none of it. */
  metadata?: { profileId?: number; pan?: string | null; email?: string | null };
};

/** How much a holding gained or lost since the previous close. */
export interface DayChange {
  valueChange: number;
  previousValue: number;
  currentValue: number;
  percentage: number;
  /** True when the figure leaves out some holding that has a value. */
  partial: boolean;
}

export interface Summary<Bucket> {
  getAccountsSummary(): Bucket[];
}
