/*
 * Offers the calls for vehicles, and the summary of accounts that their page reads, as one service
 * over the bridge. Two facades under one name are spread together, each with its own part of the
 * api. The vehicle calls differ in their words for failure and share one substitute for outside.
 */
import { buildFacade, failure } from "../../shell/bridge/facade";
import { NO_SUMMARY, outside } from "../asset-substitutes";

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
