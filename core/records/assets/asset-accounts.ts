/**
 * Which family account each property, vehicle and other asset belongs to, that of its first owner, and
 * what it is worth.
 */
import type { AssetBucket, PropertyBucket, VehicleBucket } from "../../../common/records/assets";
import type { EntityLink } from "../../../common/records/household";
import {
  accountBuckets,
  decidingMember,
  type HeldRecord,
  type ProductWorth,
} from "../family/account-buckets";
import { goldSilverStore, miscAssetStore, propertyStore, vehicleStore } from "./asset-kinds";

export const propertyAccounts = () => propertyWorth().accounts;
export const goldSilverAccounts = () => goldSilverWorth().accounts;
export const vehicleAccounts = () => vehicleWorth().accounts;
export const miscAssetAccounts = () => miscAssetWorth().accounts;

export function propertyWorth(): ProductWorth<PropertyBucket> {
  const records = propertyStore.list().map(({ property, links }) => owned(property, links));
  return worthOf({ ids: "propertyIds", count: "propertyCount", records });
}

export function vehicleWorth(): ProductWorth<VehicleBucket> {
  const records = vehicleStore.list().map(({ vehicle, links }) => owned(vehicle, links));
  return worthOf({ ids: "vehicleIds", count: "vehicleCount", records });
}

export const goldSilverWorth = () => assetWorth(goldSilverStore);
export const miscAssetWorth = () => assetWorth(miscAssetStore);

function assetWorth(
  store: typeof goldSilverStore | typeof miscAssetStore,
): ProductWorth<AssetBucket> {
  const records = store.list().map(({ asset, links }) => owned(asset, links));
  return worthOf({ ids: "assetIds", count: "assetCount", records });
}

interface OwnedRecord extends HeldRecord {
  value: number;
}

function owned(
  { id, current_value }: { id: number; current_value: number | null },
  links: readonly EntityLink[],
): OwnedRecord {
  return { id, profileId: decidingMember(links, "owner"), value: current_value ?? 0 };
}

function worthOf<const Kind extends { ids: string; count: string; records: OwnedRecord[] }>(
  kind: Kind,
) {
  return {
    accounts: accountBuckets([kind], { names: "letters" }),
    values: new Map(kind.records.map(({ id, value }) => [id, value])),
  };
}
