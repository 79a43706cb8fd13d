/** Gold and silver, vehicles and other assets as one: where they are read from, and whose they are. */
import type { AssetBucket, VehicleBucket } from "../../../common/records/assets";
import type { AccountSummaryBucket } from "../../../common/records/household";
import {
  type FamilyAccountOption,
  mergeOtherAssetsBucketsForOverview,
} from "../../shell/people/account-options";
import type { RecordSources } from "../../shell/records/record-page";
import { goldSilverAssetService, miscAssetService, vehicleAssetService } from "../asset-services";
import { type GoldSilverRows, goldSilverPage } from "../gold-silver/gold-silver-page";
import { type VehicleRows, vehiclePage } from "../vehicles/vehicle-page";
import { type MiscRows, miscPage } from "./misc-page";

export type AllKinds = GoldSilverRows & VehicleRows & MiscRows;

/** A family account, with what it holds of each kind. */
interface Account extends FamilyAccountOption {
  ids: { readonly [List in keyof AllKinds]: readonly number[] };
}

export const allKinds: RecordSources<AllKinds, Account> = {
  title: "Other Assets",
  failure: "Something went wrong loading assets.",
  accounts: {
    summaries: {
      goldSilver: goldSilverAssetService.getAccountsSummary,
      vehicles: vehicleAssetService.getAccountsSummary,
      misc: miscAssetService.getAccountsSummary,
    },
    join,
  },
  lists: {
    goldSilver: { ...goldSilverPage.lists.goldSilver, idsOf: ({ ids }) => ids.goldSilver },
    vehicles: { ...vehiclePage.lists.vehicles, idsOf: ({ ids }) => ids.vehicles },
    misc: { ...miscPage.lists.misc, idsOf: ({ ids }) => ids.misc },
  },
};

interface Summaries {
  goldSilver: AssetBucket[];
  vehicles: VehicleBucket[];
  misc: AssetBucket[];
}

function join({ goldSilver, vehicles, misc }: Summaries): Account[] {
  return mergeOtherAssetsBucketsForOverview(goldSilver, vehicles, misc).map((option) => {
    const isSame = ({ identifier }: AccountSummaryBucket) => identifier === option.identifier;
    return {
      ...option,
      ids: {
        goldSilver: goldSilver.find(isSame)?.assetIds ?? [],
        vehicles: vehicles.find(isSame)?.vehicleIds ?? [],
        misc: misc.find(isSame)?.assetIds ?? [],
      },
    };
  });
}
