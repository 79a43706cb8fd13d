/**
 * A page that lists household records, as a table of words, lists and cards. What all such pages have
 * in common (`record-list-page.tsx`) is written once and holds for each of them.
 *
 *     const vehiclePage: RecordPage<{ vehicles: VehicleEntry }, VehicleBucket> = {
 *       title: "Vehicles",
 *       …
 *       lists: {
 *         vehicles: {
 *           load: vehicleAssetService.listVehicles,
 *           entries: "vehicles",
 *           record: ({ vehicle }) => vehicle,
 *           documentsOf: "vehicles",
 *           idsOf: ({ vehicleIds }) => vehicleIds,
 *           …
 *         },
 *       },
 *     };
 */
import type { ComponentType, ReactNode } from "react";
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import type { EntityTableName } from "../../../common/records/documents";
import type { FamilyProfile } from "../../../common/records/family";
import type { AccountSummaryBucket, HouseholdRecord } from "../../../common/records/household";
import type { CommandResult, RecordResult } from "../../../common/records/results";
import type { RecordEvent } from "../analytics";
import type { IconName } from "../icons";
import type { FamilyAccountOption } from "../people/account-options";
import type { RecordDialogMode } from "./open-record";
import type { RecordActions } from "./record-card";

export interface RecordPage<
  Rows extends object,
  Account extends AccountSummaryBucket,
  Others extends object = object,
> extends RecordSources<Rows, Account> {
  subtitle: string;
  /** The one sentence of the page where there is no application around it. */
  outside: string;

  /** How the family accounts read in the filter. */
  accountOptions(accounts: readonly Account[]): FamilyAccountOption[];
  lists: { [List in keyof Rows]: RecordList<Rows, List, Account, Others> };
  /** What cards and dialogs name besides, such as the vehicles that policies cover. */
  others?: { [List in keyof Others]: ListSource };
  /** The entries of the "Add" menu; a single one needs no menu. */
  add: readonly AddOffer<Rows>[];

  /** What the chips are for: "Deposits category". */
  chipsLabel: string;
  /** The first one shows everything, in groups for the others. Alone it isn't shown itself. */
  chips: readonly [RecordChip<Rows>, ...RecordChip<Rows>[]];
  /** Everything in one list, without groups. */
  isUngrouped?: boolean;
  /** Cards that are short enough for it stand two in a row. */
  isTwoWide?: boolean;
  /** In place of cards, when there are none to show; nothing when only the filter hides them. */
  emptyState(chip: string, isAnythingThere: boolean): EmptyOffer<Rows> | undefined;
  /** What is said when the filter hides all of them, or no account is selected. */
  filtered: { headline: string; noAccount: string };
  /**
   * The words around a delete. The question is "Are you sure you want to delete …?", with the word for
   * what it is before its name or, if it `isTitled`, above it; afterwards it says "… deleted".
   */
  deleting?: { called: string; isTitled?: true; done?: string };
  /** The names of the usage events that it sends. */
  events?: { viewed: string; record(item: Item<Rows>): RecordEvent };

  Summary: ComponentType<SummaryProps<Rows>>;
}

/** Where records are read from, and whose they are. */
export interface RecordSources<Rows extends object, Account extends AccountSummaryBucket> {
  title: string;
  /** Said when a request ends without any answer. */
  failure: string;
  accounts: (() => Promise<Account[]>) | JoinedSummaries<Rows, Account>;
  lists: { [List in keyof Rows]: RecordSource<Rows, List, Account> };
}

/** For a page that adds up several products, each with a summary of its own family accounts. */
export interface JoinedSummaries<Rows extends object, Account> {
  summaries: { [List in keyof Rows]: () => Promise<AccountSummaryBucket[]> };
  join(summaries: { [List in keyof Rows]: AccountSummaryBucket[] }): Account[];
}

export interface ListSource {
  load(): Promise<RecordResult>;
  /** Where a successful answer has them. */
  entries: string;
  /** Said when the answer has no words of its own. */
  unloaded: string;
}

export interface RecordSource<Rows, List extends keyof Rows, Account> extends ListSource {
  record(row: Rows[List]): Pick<HouseholdRecord, "id">;
  /** Those that belong to a family account. */
  idsOf(account: Account): readonly number[];
}

interface RecordList<Rows, List extends keyof Rows, Account, Others extends object = object>
  extends RecordSource<Rows, List, Account> {
  record(row: Rows[List]): HouseholdRecord;
  /** Where the list has several types. */
  typeOf?(row: Rows[List]): string | null;
  /** Their table, by which documents are attached to them. */
  documentsOf: EntityTableName;
  remove(id: number): Promise<CommandResult | WriteBlockedReply>;
  Card: ComponentType<CardProps<Rows, List, Others>>;
  dialog(props: DialogProps, lists: Loaded<Rows>, others: OtherLists<Others>): ReactNode;
}

/** A list that couldn't be read yet is missing. */
export type Loaded<Rows> = { readonly [List in keyof Rows]?: readonly Rows[List][] };

export type OtherLists<Others> = { readonly [List in keyof Others]: OtherList<Others[List]> };

export interface OtherList<Row> {
  rows: readonly Row[];
  /** Why they couldn't be read at the last try. */
  problem?: string;
}

export interface CardProps<Rows, List extends keyof Rows, Others extends object = object> {
  row: Rows[List];
  /** Everything that the page has, whatever its filter shows. */
  lists: Loaded<Rows>;
  others: OtherLists<Others>;
  profilesById: ReadonlyMap<number, FamilyProfile>;
  moment: Date;
  actions: RecordActions;
}

export interface DialogProps {
  mode: RecordDialogMode;
  recordId?: number;
  /** What the record is, where the list has several types. */
  type?: string | null;
  profiles: readonly FamilyProfile[];
  onSaved(): void;
  onFailed(): void;
  onProfilesRefresh(): unknown;
  onClose(): void;
}

export interface SummaryProps<Rows> {
  /** What the family accounts' filter shows, whichever chip is chosen. */
  shown: Loaded<Rows>;
  isLoading: boolean;
  moment: Date;
}

/** A record of the page, with the list that it is in. */
export type Item<Rows> = {
  [List in keyof Rows]: { list: List; row: Rows[List]; id: number; name: string };
}[keyof Rows];

export interface RecordChip<Rows> {
  id: string;
  label: string;
  /** The title of its group, if it isn't the label. */
  group?: string;
  covers(item: Item<Rows>): boolean;
}

export interface AddOffer<Rows> {
  label: string;
  icon: IconName;
  list: keyof Rows;
  /** What the new record is, where the list has several types. */
  type?: string;
  /** Stands above it and those that follow. */
  section?: string;
}

export interface EmptyOffer<Rows> {
  headline: string;
  description: string;
  button: string;
  adds: keyof Rows;
  type?: string;
}
