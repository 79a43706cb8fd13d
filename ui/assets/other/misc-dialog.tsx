/** Adds, edits and shows an asset of no kind of its own. */
import {
  type AssetEntry,
  MISC_QUANTITY_MAX_LENGTH,
  type MiscAsset,
} from "../../../common/records/assets";
import { RecordDialog } from "../../shell/records/record-dialog";
import type { RecordForm } from "../../shell/records/record-form";
import type { DialogProps } from "../../shell/records/record-page";
import { linkedMembers, linksTo } from "../../shell/records/values";
import { ASSET_BUTTONS, assetFields, missingValue } from "../asset-fields";
import { miscAssetService } from "./misc-service";

/**
 * Only the examples belong to this kind of asset. Which fields appear, and in what order, is up to
 * the form below.
 */
const fields = assetFields(() => ({
  name: "e.g. Nvidia RSU Vested",
  purchaseValue: "98500",
  currentValue: "142000",
}));

/**
 * Owners are no part of the asset but links beside it, so they have their own name in the types
 * and an empty list at the start. The current value is made required on a copy, which leaves the
 * shared field as it is.
 */
const form: RecordForm<MiscAsset, "owners", AssetEntry<MiscAsset>> = {
  called: "asset",
  saves: ASSET_BUTTONS,
  texts: () => ({ add: "Add asset", edit: "Edit asset", added: "Asset added." }),
  start: { quantity: "", current_value: "", purchase_value: "", purchase_date: "", owners: [] },
  fields: [
    fields.name,
    {
      kind: "text",
      column: "quantity",
      label: "Quantity",
      placeholder: "e.g. 120 shares",
      maxLength: MISC_QUANTITY_MAX_LENGTH,
    },
    [{ ...fields.currentValue, required: true }, fields.purchaseValue],
    fields.purchaseDate,
    fields.owners,
  ],
  check: missingValue,
  load: miscAssetService.getAsset,
  // Turns links into members, and `create` and `update` turn them back. All three must use the
  // same word "owner", or owners that were saved would be missing when the asset is edited.
  read: ({ asset, links }) => [asset, { owners: linkedMembers(links, "owner") }],
  create: (asset, { owners }) => miscAssetService.createAsset(asset, linksTo(owners, "owner")),
  update: (id, asset, { owners }) =>
    miscAssetService.updateAsset(id, asset, linksTo(owners, "owner")),
};

export const AddMiscAssetModal = (props: DialogProps) => <RecordDialog form={form} {...props} />;
