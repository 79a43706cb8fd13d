import { describe, expect, it } from "vitest";
import {
  bundleChecksum,
  type CloudMetadataBundle,
  parseCloudMetadataBundle,
} from "./metadata-bundle";

const CHECKSUM = "43502e208162bc51cbcd1c0c85fe96ec7e7bb4a14f50b5524fb848a06c389a49";

const bundle: CloudMetadataBundle = {
  version: 2,
  appVersion: "1.4.0",
  platform: "darwin",
  arch: "arm64",
  createdBy: "asha@example.com",
  timestamp: "2025-01-02T03:04:05.678Z",
  metadataId: "123e4567-e89b-42d3-a456-426614174000",
  databaseFileId: "F1",
  databaseFilename: "zelvanti.enc",
  databaseType: "buffer",
  payload: { salt: "0".repeat(64), key: "A".repeat(80) },
  checksum: CHECKSUM,
  dbSchemaVersion: 5,
};

describe("parseCloudMetadataBundle", () => {
  it("reads a whole bundle, whatever the order of its members, and ignores others", () => {
    const shuffled = Object.fromEntries(Object.entries({ ...bundle, extra: 1 }).reverse());
    expect(parseCloudMetadataBundle(shuffled)).toEqual(bundle);
  });

  it("checks bundles without platform and arch over a text without them", () => {
    const { platform: _, arch: __, ...older } = bundle;
    older.checksum = bundleChecksum(older);
    expect(older.checksum).not.toBe(CHECKSUM);
    expect(parseCloudMetadataBundle({ ...older, platform: "", arch: null })).toEqual(older);
  });

  it("does not cover the schema version", () => {
    expect(parseCloudMetadataBundle({ ...bundle, dbSchemaVersion: 9 })?.dbSchemaVersion).toBe(9);
    expect(parseCloudMetadataBundle({ ...bundle, dbSchemaVersion: "9" })).toEqual({
      ...bundle,
      dbSchemaVersion: undefined,
    });
  });

  it.each<[string, unknown]>([
    ["nothing", null],
    ["a version as text", { ...bundle, version: "2" }],
    ["a blank owner", { ...bundle, createdBy: "  " }],
    ["no payload", { ...bundle, payload: undefined }],
    ["a blank key", { ...bundle, payload: { ...bundle.payload, key: "" } }],
    ["another image", { ...bundle, databaseFileId: "F2" }],
    ["another salt", { ...bundle, payload: { ...bundle.payload, salt: "1".repeat(64) } }],
    ["a checksum in capitals", { ...bundle, checksum: CHECKSUM.toUpperCase() }],
  ])("refuses %s", (_, value) => {
    expect(parseCloudMetadataBundle(value)).toBeNull();
  });
});
