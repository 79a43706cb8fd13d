/** The page of gold and silver, as a table. */
import {
  type AssetBucket,
  type AssetEntry,
  GOLD_SILVER_ASSET_TYPES,
  type GoldSilverAsset,
} from "../../../common/records/assets";
import { counted } from "../../../common/text";
import { accountOption } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { CardProps, RecordPage, SummaryProps } from "../../shell/records/record-page";
import { AssetCard } from "../asset-card";
import { AssetSummary } from "../asset-summary";
import { segmentsByType } from "../asset-types";
import { AddGoldSilverAssetModal } from "./gold-silver-dialog";
import { goldSilverAssetService } from "./gold-silver-service";
import {
  formatGoldSilverAssetTypeChip,
  formatWeightLine,
  GOLD_SILVER_FILTER_CATEGORIES,
  GOLD_SILVER_TYPE_CONFIG,
  goldSilverTexts,
} from "./gold-silver-types";

/**
 * The key is the name of the page's only list. The lists, the entries of the add menu, the empty
 * state and the summary all refer to it by this word.
 */
export interface GoldSilverRows {
  goldSilver: AssetEntry<GoldSilverAsset>;
}

export const goldSilverPage: RecordPage<GoldSilverRows, AssetBucket> = {
  title: "Gold & Silver",
  subtitle: "Jewellery, coins, bars, SGBs, and silver holdings",
  outside: "Gold and silver are only available in the desktop app.",
  failure: "Something went wrong loading assets.",
  accounts: goldSilverAssetService.getAccountsSummary,
  accountOptions: (accounts) =>
    accounts.map((each) => accountOption(each, counted(each.assetCount, "holding"))),
  lists: {
    goldSilver: {
      load: goldSilverAssetService.listAssets,
      entries: "assets",
      unloaded: "Unable to load assets.",
      record: ({ asset }) => asset,
      typeOf: ({ asset }) => asset.asset_type,
      documentsOf: "gold_silver_assets",
      // Ties an account to its records: the account's bucket carries the ids of the assets that
      // belong to it.
      idsOf: ({ assetIds }) => assetIds,
      remove: goldSilverAssetService.deleteAsset,
      Card: GoldSilverAssetCard,
      dialog: (props) => <AddGoldSilverAssetModal {...props} />,
    },
  },
  add: GOLD_SILVER_ASSET_TYPES.map((type) => {
    // The type goes along with the entry, so that the dialog opens with it already chosen.
    const { label, icon } = GOLD_SILVER_TYPE_CONFIG[type];
    return { label, icon, list: "goldSilver", type };
  }),
  chipsLabel: "Asset type",
  chips: [
    { id: "all", label: "All", covers: () => true },
    ...GOLD_SILVER_FILTER_CATEGORIES.map(({ id, label, types }) => ({
      id,
      label,
      // Chips overlap: silver_jewellery is covered by both "Jewellery" and "Silver", so they do
      // not split the list into separate parts.
      covers: ({ row }: { row: GoldSilverRows["goldSilver"] }) =>
        types.includes(row.asset.asset_type),
    })),
  ],
  isUngrouped: true,
  isTwoWide: true,
  emptyState: (chipId, isAnythingThere) => {
    // With assets there, an empty view comes from the filters, and an offer to add the first one
    // would be wrong.
    if (isAnythingThere) return undefined;
    // The chip "all" is not among the categories, so nothing is found for it: the headline speaks
    // of the whole page and the type is gold_jewellery. For "silver" the first type is
    // silver_jewellery, so the button reads "Add silver jewellery" and the dialog gets the same
    // type.
    const chip = GOLD_SILVER_FILTER_CATEGORIES.find(({ id }) => id === chipId);
    const type = chip?.types[0] ?? "gold_jewellery";
    return {
      headline: chip ? "No assets in this category" : "No gold or silver yet",
      description: "Add jewellery, coins, bars, SGBs, or silver with estimated values and owners.",
      button: goldSilverTexts(type).add,
      adds: "goldSilver",
      type,
    };
  },
  filtered: {
    headline: "No assets match your filter",
    noAccount: "Please select at least one family account to view gold and silver assets.",
  },
  deleting: { called: "asset", isTitled: true, done: "Asset deleted." },
  Summary,
};

export const GoldSilverPage = () => <RecordListPage page={goldSilverPage} />;

/**
 * This and Summary are function declarations because goldSilverPage above names them while the
 * module loads, when a const down here would not be ready yet.
 */
function GoldSilverAssetCard(props: CardProps<GoldSilverRows, "goldSilver">) {
  const { asset_type, weight_grams } = props.row.asset;
  // A missing weight gives an empty string, which is filtered out below so that no dot is left
  // hanging: "Jewellery · 180 g", or just "Jewellery".
  const meta = [formatGoldSilverAssetTypeChip(asset_type), formatWeightLine(weight_grams)];
  return <AssetCard {...props} {...props.row} meta={meta.filter(Boolean).join(" · ")} />;
}

function Summary({ shown }: SummaryProps<GoldSilverRows>) {
  // Stays undefined while the list is missing, so the card gets no total instead of a false 0. The
  // segments need an array and get an empty one, which makes each of them worth 0.
  const assets = shown.goldSilver?.map(({ asset }) => asset);
  return (
    <AssetSummary
      label="Total value"
      assets={assets}
      called={["asset"]}
      segments={segmentsByType(
        assets ?? [],
        GOLD_SILVER_ASSET_TYPES,
        ({ asset_type }) => asset_type,
        (type) => GOLD_SILVER_TYPE_CONFIG[type].label,
      )}
    />
  );
}
