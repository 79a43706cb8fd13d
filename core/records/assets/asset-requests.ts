/** What the window asks about property, gold and silver, vehicles and other assets. */
import type { OtherAssetName } from "../../../common/records/assets";
import type { Feature } from "../../app/requests";
import { accountsOf } from "../holdings";
import type { RecordKind } from "../record-kind";
import { type RecordRequests, recordRequests } from "../record-service";
import { type miscAssets, OTHER_ASSETS, properties } from "./asset-kinds";

/** Typed as if each were written out, so that the compiler holds them against the window's requests. */
type Answers<Kind> =
  Kind extends RecordKind<infer Key, infer Row, infer Links>
    ? {
        assets: RecordRequests<Key, Row, Links>;
        summary: { getAccountsSummary: () => ReturnType<typeof accountsOf<Key>> };
      }
    : never;

const otherAssets = Object.fromEntries(
  Object.entries(OTHER_ASSETS).map(([name, kind]) => [
    name,
    {
      assets: recordRequests(kind as typeof miscAssets),
      summary: { getAccountsSummary: () => accountsOf(kind) },
    },
  ]),
) as unknown as { [Name in OtherAssetName]: Answers<(typeof OTHER_ASSETS)[Name]> };

export const assets: Feature = {
  requests: {
    realEstate: {
      properties: recordRequests(properties),
      summary: { getAccountsSummary: () => accountsOf(properties) },
    },
    otherAssets,
  },
};
