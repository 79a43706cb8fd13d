/** Which family account each property, vehicle and other asset belongs to: that of its first owner. */
import type { AssetBucket, PropertyBucket, VehicleBucket } from "../../../common/records/assets";
import type { EntityLink } from "../../../common/records/household";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { goldSilverStore, miscAssetStore, propertyStore, vehicleStore } from "./asset-kinds";

export function propertyAccounts(): PropertyBucket[] {
  const records = propertyStore.list().map(({ property, links }) => held(property.id, links));
  return accountBuckets([{ ids: "propertyIds", count: "propertyCount", records }], {
    names: "letters",
  });
}

export function vehicleAccounts(): VehicleBucket[] {
  const records = vehicleStore.list().map(({ vehicle, links }) => held(vehicle.id, links));
  return accountBuckets([{ ids: "vehicleIds", count: "vehicleCount", records }], {
    names: "letters",
  });
}

export const goldSilverAccounts = () => assetAccounts(goldSilverStore);
export const miscAssetAccounts = () => assetAccounts(miscAssetStore);

function assetAccounts(store: typeof goldSilverStore | typeof miscAssetStore): AssetBucket[] {
  const records = store.list().map(({ asset, links }) => held(asset.id, links));
  return accountBuckets([{ ids: "assetIds", count: "assetCount", records }], { names: "letters" });
}

function held(id: number, links: readonly EntityLink[]) {
  return { id, profileId: decidingMember(links, "owner") };
}
