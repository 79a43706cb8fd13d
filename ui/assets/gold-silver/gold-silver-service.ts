/*
 * Joins two facades, for the assets and for the accounts' summary, into the one service that page
 * and dialog call.
 */
import { buildFacade } from "../../shell/bridge/facade";
import { assetSubstitutes, NO_SUMMARY } from "../asset-substitutes";

export const goldSilverAssetService = {
  ...buildFacade(
    "GoldSilverAssetService",
    (api) => api.otherAssets?.goldSilver?.assets,
    assetSubstitutes("Gold and silver are"),
  ),
  ...buildFacade(
    "GoldSilverAssetService",
    (api) => api.otherAssets?.goldSilver?.summary,
    NO_SUMMARY,
  ),
};
