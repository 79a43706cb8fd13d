/** All kinds of other assets as one: where the overview reads and adds them, and whose they are. */
import { byName } from "../../../common/by-name";
import { OTHER_ASSET_NAMES, type OtherAssetName } from "../../../common/records/assets";
import type { AccountSummaryBucket, HouseholdRecord } from "../../../common/records/household";
import {
  type Counted,
  type FamilyAccountOption,
  mergeBucketsForOverview,
} from "../../shell/people/account-options";
import type { AddOffer, RecordPage, RecordSources } from "../../shell/records/record-page";
import type { Valued } from "../asset-types";
import { goldSilverPage } from "../gold-silver/gold-silver-page";
import { vehiclePage } from "../vehicles/vehicle-page";
import { miscPage } from "./misc-page";

/** Each by its own page, with the word that counts them in the filter of family accounts: "2 Gold". */
export const KINDS: { [Name in OtherAssetName]: Kind<Name> } = {
  goldSilver: kind(goldSilverPage, "Gold"),
  vehicles: kind(vehiclePage, "Vehicle"),
  misc: kind(miscPage, "Misc"),
};

interface Kind<Name extends OtherAssetName> {
  title: string;
  add: readonly AddOffer<Record<Name, object>>[];
  accounts(): Promise<AccountSummaryBucket[]>;
  list: { record(row: object): HouseholdRecord & Valued } & AnyPage["lists"][string];
  word: string;
}

/** What is in a row or an account is known to the kind's own page. */
type AnyPage = RecordPage<Record<string, object>, AccountSummaryBucket>;

function kind<Name extends OtherAssetName, Row, Account extends AccountSummaryBucket>(
  page: RecordPage<Record<Name, Row>, Account>,
  word: string,
): Kind<Name> {
  const [list] = Object.values(page.lists);
  return { ...page, list, word } as unknown as Kind<Name>;
}

export type AllKinds = Record<OtherAssetName, object>;

/** A family account, with what it holds of each kind. */
interface Account extends FamilyAccountOption {
  ids: Record<OtherAssetName, readonly number[]>;
}

/** These name the kinds. */
export const OVERVIEW_TEXTS = {
  subtitle: "Gold, silver, vehicles, and other assets",
  nothingYet: "Add gold, silver, vehicles, or other assets to see them here.",
};

export const allKinds: RecordSources<AllKinds, Account> = {
  title: "Other Assets",
  failure: "Something went wrong loading assets.",
  accounts: {
    summaries: byName(OTHER_ASSET_NAMES, (name) => KINDS[name].accounts),
    join: mergeOtherAssetsBucketsForOverview,
  },
  lists: byName(OTHER_ASSET_NAMES, (name) => ({
    ...KINDS[name].list,
    idsOf: ({ ids }: Account) => ids[name],
  })),
};

function mergeOtherAssetsBucketsForOverview(
  summaries: Record<OtherAssetName, AccountSummaryBucket[]>,
): Account[] {
  const idsIn = (name: OtherAssetName, account: AccountSummaryBucket | undefined) =>
    account ? KINDS[name].list.idsOf(account) : [];
  const options = mergeBucketsForOverview(
    OTHER_ASSET_NAMES.flatMap((name) =>
      summaries[name].map((each): Counted => [KINDS[name].word, idsIn(name, each).length, each]),
    ),
  );
  return options.map((option) => ({
    ...option,
    ids: byName(OTHER_ASSET_NAMES, (name) =>
      idsIn(
        name,
        summaries[name].find(({ identifier }) => identifier === option.identifier),
      ),
    ),
  }));
}
