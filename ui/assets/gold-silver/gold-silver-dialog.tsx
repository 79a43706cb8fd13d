/** Adds, edits and shows gold or silver. */
import {
  type AssetEntry,
  GOLD_SILVER_ASSET_TYPES,
  type GoldSilverAsset,
} from "../../../common/records/assets";
import { InsuranceDetailText } from "../../shell/records/details";
import { RecordDialog } from "../../shell/records/record-dialog";
import type { RecordForm } from "../../shell/records/record-form";
import type { DialogProps } from "../../shell/records/record-page";
import { linkedMembers, linksTo, parseOptionalNum } from "../../shell/records/values";
import { ASSET_BUTTONS, assetFields, missingValue } from "../asset-fields";
import { goldSilverAssetService } from "./gold-silver-service";
import {
  GOLD_SILVER_TYPE_CONFIG,
  getGoldSilverTypeConfig,
  goldSilverTexts,
} from "./gold-silver-types";

/**
 * Needs nothing but the type, so a draft that is still being filled in will do. An unknown type
 * gets the examples of gold jewellery.
 */
const examplesOf = ({ asset_type }: { asset_type: string }) =>
  getGoldSilverTypeConfig(asset_type).examples;
const fields = assetFields(examplesOf);

const form: RecordForm<GoldSilverAsset, "owners", AssetEntry<GoldSilverAsset>> = {
  called: "asset",
  saves: ASSET_BUTTONS,
  // The words follow the type: "Add gold jewellery" for one, "Add Sovereign Gold Bond" for
  // another.
  texts: ({ asset_type }) => goldSilverTexts(asset_type),
  start: {
    asset_type: "gold_jewellery",
    weight_grams: "",
    current_value: "",
    purchase_date: "",
    purchase_value: "",
    owners: [],
  },
  type: {
    kind: "choice",
    column: "asset_type",
    label: "Asset type",
    required: true,
    choices: GOLD_SILVER_ASSET_TYPES.map((value) => ({
      value,
      label: GOLD_SILVER_TYPE_CONFIG[value].label,
    })),
  },
  fields: [
    fields.name,
    [
      {
        kind: "amount",
        column: "weight_grams",
        label: "Weight (grams)",
        shownAs: "Weight",
        placeholder: (draft) => examplesOf(draft).weight,
        show: ({ weight_grams }) => {
          // Only null becomes a dash, so a weight of 0 still reads "0 g".
          const grams = parseOptionalNum(weight_grams);
          return <InsuranceDetailText>{grams === null ? "—" : `${grams} g`}</InsuranceDetailText>;
        },
      },
      { ...fields.currentValue, required: true },
    ],
    [fields.purchaseDate, fields.purchaseValue],
    fields.owners,
  ],
  notesPlaceholder: (draft) => examplesOf(draft).notes,
  check: missingValue,
  load: goldSilverAssetService.getAsset,
  // The form keeps the owners as a list of member ids beside the record, while the service wants
  // links. The word "owner" picks them out here and marks them again in create and update; all
  // three must agree, or saved owners would be missing when the asset is opened again.
  read: ({ asset, links }) => [asset, { owners: linkedMembers(links, "owner") }],
  create: (asset, { owners }) =>
    goldSilverAssetService.createAsset(asset, linksTo(owners, "owner")),
  update: (id, asset, { owners }) =>
    goldSilverAssetService.updateAsset(id, asset, linksTo(owners, "owner")),
};

/**
 * A type comes along when the page already knows what is to be added, as from its menu or an empty
 * chip. Without one nothing is set over the form's own start, which is gold jewellery.
 */
export const AddGoldSilverAssetModal = ({ type, ...props }: DialogProps) => (
  <RecordDialog form={form} start={type ? { asset_type: type } : {}} {...props} />
);
