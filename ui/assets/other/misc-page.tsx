/** The page of assets of no kind of their own, as a table. */
import type { AssetBucket, AssetEntry, MiscAsset } from "../../../common/records/assets";
import { counted } from "../../../common/text";
import { accountOption } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { CardProps, RecordPage, SummaryProps } from "../../shell/records/record-page";
import { AssetCard } from "../asset-card";
import { AssetSummary } from "../asset-summary";
import { segmentsOf } from "../asset-types";
import { AddMiscAssetModal } from "./misc-dialog";
import { miscAssetService } from "./misc-service";

/**
 * The key `misc` ties the page together: the list, both offers to add and the rows in Summary go
 * by it.
 */
export interface MiscRows {
  misc: AssetEntry<MiscAsset>;
}

/**
 * The overview of other assets uses this page too, and `kind` takes the first entry of `lists` for
 * it. Another list placed before `misc` would take its place there.
 */
export const miscPage: RecordPage<MiscRows, AssetBucket> = {
  title: "Other assets",
  subtitle: "Collectibles, art, and other tangible assets",
  outside: "Other assets are only available in the desktop app.",
  failure: "Something went wrong loading assets.",
  accounts: miscAssetService.getAccountsSummary,
  accountOptions: (accounts) =>
    accounts.map((each) => accountOption(each, counted(each.assetCount, "asset"))),
  lists: {
    misc: {
      load: miscAssetService.listAssets,
      entries: "assets",
      unloaded: "Unable to load assets.",
      // A row is an entry that wraps the asset; this gets at the asset itself.
      record: ({ asset }) => asset,
      documentsOf: "misc_assets",
      // The overview also counts by these: an account with the ids 4 and 9 counts as 2.
      idsOf: ({ assetIds }) => assetIds,
      remove: miscAssetService.deleteAsset,
      Card: MiscAssetCard,
      dialog: (props) => <AddMiscAssetModal {...props} />,
    },
  },
  add: [{ label: "Other asset", icon: "layers", list: "misc" }],
  chipsLabel: "Asset type",
  chips: [{ id: "all", label: "All", covers: () => true }],
  isTwoWide: true,
  // Undefined once there are assets anywhere, so that nobody is told they have none when a filter
  // merely hides them. The chip doesn't matter, as the only one covers everything.
  emptyState: (_chip, isAnythingThere) =>
    isAnythingThere
      ? undefined
      : {
          headline: "No other assets yet",
          description:
            "Track collectibles, art, and other tangible assets with estimated values and owners.",
          button: "Add asset",
          adds: "misc",
        },
  filtered: {
    headline: "No assets match your filter",
    noAccount: "Please select at least one family account to view other assets.",
  },
  deleting: { called: "asset", isTitled: true, done: "Asset deleted." },
  Summary,
};

export const MiscAssetsPage = () => <RecordListPage page={miscPage} />;

function MiscAssetCard(props: CardProps<MiscRows, "misc">) {
  // The row is spread after the props, so its fields win where names are the same. An asset
  // without a quantity passes undefined.
  return <AssetCard {...props} {...props.row} meta={props.row.asset.quantity?.trim()} />;
}

function Summary({ shown }: SummaryProps<MiscRows>) {
  // Stays undefined while there is no list, which AssetSummary can then tell from an empty one.
  // Only `segmentsOf` gets an empty list in its stead.
  const assets = shown.misc?.map(({ asset }) => asset);
  return (
    <AssetSummary
      label="Total value"
      assets={assets}
      called={["asset"]}
      segments={segmentsOf(assets ?? [])}
    />
  );
}
