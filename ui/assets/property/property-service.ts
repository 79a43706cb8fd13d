/*
 * Offers the calls for properties, and the summary of accounts that the page reads, as one service
 * over the bridge. It is made of two facades under one name, each with its own part of the api.
 * The property calls have their own words for failure but share one substitute for outside.
 */
import { buildFacade, failure } from "../../shell/bridge/facade";
import { NO_SUMMARY, outside } from "../asset-substitutes";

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
