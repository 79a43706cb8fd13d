/*
 * Joins the bridge calls for assets and those for their summary into one service; the later spread
 * wins a clash.
 */
import { buildFacade } from "../../shell/bridge/facade";
import { assetSubstitutes, NO_SUMMARY } from "../asset-substitutes";

export const miscAssetService = {
  ...buildFacade(
    "MiscAssetService",
    (api) => api.otherAssets?.misc?.assets,
    assetSubstitutes("Other assets are"),
  ),
  ...buildFacade("MiscAssetService", (api) => api.otherAssets?.misc?.summary, NO_SUMMARY),
};
