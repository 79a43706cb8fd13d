/** Property, vehicles, gold and silver, and other assets. */
import { buildFacade, failure } from "../shell/bridge/facade";

const outside = (what: string) => ({
  success: false as const,
  error: `${what} only available in the desktop app.`,
});
export const NO_SUMMARY = { getAccountsSummary: { fails: () => [], outside: [] } };

const noProperty = outside("Real estate is");
export const realEstatePropertyService = {
  ...buildFacade("RealEstatePropertyService", (api) => api.realEstate?.properties, {
    listProperties: { fails: failure("Failed to load properties."), outside: noProperty },
    getProperty: { fails: failure("Failed to load property."), outside: noProperty },
    createProperty: { fails: failure("Failed to create property."), outside: noProperty },
    updateProperty: { fails: failure("Failed to update property."), outside: noProperty },
    deleteProperty: { fails: failure("Failed to delete property."), outside: noProperty },
  }),
  ...buildFacade("RealEstatePropertyService", (api) => api.realEstate?.summary, NO_SUMMARY),
};

const noVehicle = outside("Vehicles are");
export const vehicleAssetService = {
  ...buildFacade("VehicleAssetService", (api) => api.otherAssets?.vehicles?.assets, {
    listVehicles: { fails: failure("Failed to load vehicles."), outside: noVehicle },
    getVehicle: { fails: failure("Failed to load vehicle."), outside: noVehicle },
    createVehicle: { fails: failure("Failed to create vehicle."), outside: noVehicle },
    updateVehicle: { fails: failure("Failed to update vehicle."), outside: noVehicle },
    deleteVehicle: { fails: failure("Failed to delete vehicle."), outside: noVehicle },
  }),
  ...buildFacade("VehicleAssetService", (api) => api.otherAssets?.vehicles?.summary, NO_SUMMARY),
};

/** For a kind whose records are just called assets. */
export const assetSubstitutes = (what: string) => ({
  listAssets: { fails: failure("Failed to load assets."), outside: outside(what) },
  getAsset: { fails: failure("Failed to load asset."), outside: outside(what) },
  createAsset: { fails: failure("Failed to create asset."), outside: outside(what) },
  updateAsset: { fails: failure("Failed to update asset."), outside: outside(what) },
  deleteAsset: { fails: failure("Failed to delete asset."), outside: outside(what) },
});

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

export const miscAssetService = {
  ...buildFacade(
    "MiscAssetService",
    (api) => api.otherAssets?.misc?.assets,
    assetSubstitutes("Other assets are"),
  ),
  ...buildFacade("MiscAssetService", (api) => api.otherAssets?.misc?.summary, NO_SUMMARY),
};
