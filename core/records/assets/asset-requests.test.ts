import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { GoldSilverAsset, VehicleAsset } from "../../../common/records/assets";
import type { EntityLink, RecordFields } from "../../../common/records/household";
import { forgetMoments, momentsOf, openAt } from "../../store/test-moments";
import { openTestVault, type TestVault } from "../../store/test-vault";
import { createProfile } from "../family/household-people";
import { accountsOf } from "../holdings";
import { vehiclePolicies } from "../insurance/policy-kinds";
import { loanKind } from "../loans/loan-kind";
import { recordRequests } from "../record-service";
import { refused, stored } from "../test-answers";
import { goldSilver, miscAssets, properties, vehicles } from "./asset-kinds";

const property = recordRequests(properties);
const vehicle = recordRequests(vehicles);
const metal = recordRequests(goldSilver);
const other = recordRequests(miscAssets);

let vault: TestVault;
let ravi: number;
let asha: number;

beforeEach(async () => {
  vault = await openTestVault();
  ravi = createProfile({ name: "Ravi Rao" });
  asha = createProfile({ name: "Asha Rao" });
});

const owner = (profile_id: number, display_order = 0): EntityLink => ({
  profile_id,
  role: "owner",
  display_order,
});

const flat = (fields = {}) =>
  property.createProperty({ display_name: "Flat", property_type: "residential", ...fields }, []);
const car = (fields: Partial<RecordFields<VehicleAsset>> = {}, owners: EntityLink[] = []) =>
  vehicle.createVehicle(
    { display_name: "Honda City", vehicle_type: "car", current_value: 650000, ...fields },
    owners,
  );
const coin = (fields: Partial<RecordFields<GoldSilverAsset>> = {}) =>
  metal.createAsset(
    { display_name: "Coin", asset_type: "gold_coins_bars", current_value: 5, ...fields },
    [],
  );

describe("saving", () => {
  it.each([
    [() => flat({ property_type: "Residential" }), "Please select a property type."],
    [() => flat({ purchase_value: -1, current_value: -1 }), "Purchase value cannot be negative."],
    [() => flat({ current_value: -1 }), "Current value cannot be negative."],
    [() => car({ vehicle_type: "Car" as "car" }), "Please select a valid vehicle type."],
    [
      () => car({ current_value: null, purchase_value: -1 }),
      "Please enter the current estimated value.",
    ],
    [() => car({ purchase_value: -1, current_value: -1 }), "Current value cannot be negative."],
    [() => car({ purchase_value: -1 }), "Purchase value cannot be negative."],
    [() => coin({ asset_type: "gold" as "sgb" }), "Please select a valid asset type."],
    [
      () => coin({ current_value: null, weight_grams: -1 }),
      "Please enter the current estimated value.",
    ],
    [() => coin({ weight_grams: -1 }), "Weight cannot be negative."],
    [
      () => other.createAsset({ display_name: "Art" }, []),
      "Please enter the current estimated value.",
    ],
    [() => car({}, [owner(99)]), "Unable to create vehicle. Please try again."],
    [() => other.deleteAsset(99), "Asset not found."],
    [() => property.deleteProperty(99), "Property not found."],
  ])("writes nothing when a rule is broken", (act, sentence) => {
    expect(refused(act)).toBe(sentence);
  });

  it("takes no value as one, and a property without any", () => {
    expect(stored(flat({ property_type: " agricultural_land " })).property).toMatchObject({
      property_type: "agricultural_land",
      current_value: null,
    });
    expect(stored(car({ current_value: 0 })).vehicle.current_value).toBe(0);
  });

  it("keeps the beginning of a long quantity", () => {
    const art = (display_name: string, quantity: string) =>
      stored(other.createAsset({ display_name, quantity, current_value: 0 }, [])).asset.quantity;
    expect(art("Long", "x".repeat(250))).toBe("x".repeat(200));
    expect(art("None", " ")).toBeNull();
  });

  it("knows a taken name among the records of one kind", () => {
    stored(car());
    stored(coin({ display_name: "Honda City" }));
    expect(refused(car)).toBe("A vehicle with this display name already exists.");
    expect(refused(() => coin({ display_name: "Honda City" }))).toBe(
      "An asset with this display name already exists.",
    );
  });
});

describe("deleting", () => {
  const loans = recordRequests(loanKind);
  const policies = recordRequests(vehiclePolicies);
  const lend = (vehicle_id: number, ...names: string[]) =>
    names.map((display_name) => {
      const loan = { display_name, loan_type: "vehicle_loan" };
      return stored(loans.createLoan(loan, [], [{ vehicle_id, display_order: 0 }], []));
    });
  const insure = (vehicle_id: number, ...names: string[]) =>
    names.map((display_name) =>
      stored(policies.createPolicy({ display_name }, [{ vehicle_id, display_order: 0 }])),
    );

  it.each([
    [
      [],
      ["Car cover"],
      "This vehicle is linked to Car cover. Remove it from the policy before deleting.",
    ],
    [
      [],
      ["Third party", "Car cover"],
      "This vehicle is linked to Car cover and 1 other vehicle insurance policy. Remove those links before deleting.",
    ],
    [
      [],
      ["Third party", "fleet", "Car cover"],
      "This vehicle is linked to Car cover and 2 other vehicle insurance policies. Remove those links before deleting.",
    ],
    [
      ["Car loan"],
      [],
      "This vehicle is linked to Car loan. Remove it from the loan before deleting.",
    ],
    [
      ["Top-up", "Car loan"],
      [],
      "This vehicle is linked to Car loan and 1 other vehicle loan. Remove those links before deleting.",
    ],
    [
      ["Car loan", "Top-up"],
      ["Car cover"],
      "This vehicle is linked to vehicle insurance and vehicle loans. Remove those links before deleting.",
    ],
  ])("keeps a vehicle that loans %j and policies %j name", (lent, insured, sentence) => {
    const { id } = stored(car()).vehicle;
    lend(id, ...lent);
    insure(id, ...insured);
    expect(refused(() => vehicle.deleteVehicle(id))).toBe(sentence);
  });

  it("keeps a property that is financed", () => {
    const { id } = stored(flat()).property;
    for (const display_name of ["Home loan", "Renovation", "Top-up"]) {
      const loan = { display_name, loan_type: "home_loan" };
      stored(loans.createLoan(loan, [], [], [{ property_id: id, display_order: 0 }]));
    }
    expect(refused(() => property.deleteProperty(id))).toBe(
      "This property is linked to Home loan and 2 other home loans. Remove those links before deleting.",
    );
  });
});

describe("a car with its papers", () => {
  const db = () => vault.database.getDatabase();
  const count = (table: string) => db().prepare(`SELECT COUNT(*) FROM ${table}`).pluck().get();
  const left = () => [count("vehicles"), count("vehicle_profiles"), count("document_links")];
  const [WHOLE, GONE] = [
    [1, 1, 1],
    [0, 0, 0],
  ];
  let id: number;
  beforeEach(() => {
    id = stored(car({}, [owner(ravi)])).vehicle.id;
    db().exec(`
      INSERT INTO documents (id, doc_uuid, local_path, original_filename, file_size_bytes, mime_type, content_hash)
        VALUES (1, 'a', 'a.enc', 'registration.pdf', 1, 'application/pdf', 'a');
      INSERT INTO document_links (doc_id, entity_table, entity_id) VALUES (1, 'vehicles', ${id})`);
  });
  afterEach(forgetMoments);

  it.each(["vehicles", "document_links"])("stays whole when %s may not be deleted", (table) => {
    db().exec(`CREATE TRIGGER stop BEFORE DELETE ON ${table} BEGIN SELECT RAISE(ABORT, 'no'); END`);
    expect(refused(() => vehicle.deleteVehicle(id))).toBe("Unable to delete vehicle.");
    expect(left()).toEqual(WHOLE);
  });

  it("is there whole or gone after a kill in the middle of its deletion", async () => {
    const moments = await momentsOf(vault, () => stored(vehicle.deleteVehicle(id)));
    expect(left()).toEqual(GONE);
    expect(moments.length).toBeGreaterThan(2);
    for (const moment of moments) {
      await openAt(vault, moment);
      expect([WHOLE, GONE]).toContainEqual(left());
      expect(count("documents")).toBe(1);
    }
  });
});

it("counts everything under the account of its first owner", () => {
  stored(car({}, [owner(ravi, 1), owner(asha, 0)]));
  stored(car({ display_name: "Scooter" }));
  stored(flat());
  const counts = accountsOf(vehicles).map(({ name, vehicleIds, vehicleCount }) => [
    name,
    vehicleIds,
    vehicleCount,
  ]);
  expect(counts).toEqual([
    ["Asha Rao", [1], 1],
    ["Unlinked", [2], 1],
  ]);
  expect(accountsOf(properties)).toMatchObject([{ name: "Unlinked", propertyIds: [1] }]);
  expect([accountsOf(goldSilver), accountsOf(miscAssets)]).toEqual([[], []]);
});
