/** What the window asks about property, gold and silver, vehicles and other assets. */
import type { Feature } from "../../app/requests";
import { recordRequests } from "../record-service";
import {
  goldSilverAccounts,
  miscAssetAccounts,
  propertyAccounts,
  vehicleAccounts,
} from "./asset-accounts";
import { goldSilver, miscAssets, properties, vehicles } from "./asset-kinds";

export const assets: Feature = {
  requests: {
    realEstate: {
      properties: recordRequests(properties),
      summary: { getAccountsSummary: propertyAccounts },
    },
    otherAssets: {
      goldSilver: {
        assets: recordRequests(goldSilver),
        summary: { getAccountsSummary: goldSilverAccounts },
      },
      vehicles: {
        assets: recordRequests(vehicles),
        summary: { getAccountsSummary: vehicleAccounts },
      },
      misc: {
        assets: recordRequests(miscAssets),
        summary: { getAccountsSummary: miscAssetAccounts },
      },
    },
  },
};
