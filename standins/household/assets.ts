/** What the family owns besides money: two homes and a field, gold and silver, vehicles, a few treasures. */
import { type HouseholdPart, membersIn } from "./fill";

/**
 * Creates the family's properties, gold and silver, vehicles and other valuables, one awaited
 * request after the other. It runs behind the members, whose profiles it reads once to link owners
 * by first name. The attachments part later finds some of these records by their display names, so
 * renaming one here means renaming it there.
 */
export const part: HouseholdPart = {
  needs: ["members"],
  async add({ family, realEstate, otherAssets }) {
    const people = membersIn(await family.listProfiles());
    // Taking the groups apart sends nothing: it merely lengthens the operation's path, which is
    // requested when it is called.
    const { properties } = realEstate;
    const { goldSilver, vehicles, misc } = otherAssets;

    // The purchase date agrees with the sale deed among the papers, 14 August 2012. The owners'
    // order counts: Asha gets display_order 0 and Vikram 1.
    await properties.createProperty(
      {
        display_name: "Jayanagar flat",
        property_type: "residential",
        size_text: "1,450 sq ft",
        purchase_date: "2012-08-14",
        purchase_value: 6800000,
        current_value: 17500000,
      },
      people("owner", "Asha", "Vikram"),
    );
    await properties.createProperty(
      {
        display_name: "Clinic in Basavanagudi",
        property_type: "commercial",
        size_text: "620 sq ft",
        purchase_date: "2018-02-05",
        purchase_value: 5200000,
        current_value: 8400000,
      },
      people("owner", "Asha"),
    );
    // Has no purchase date or value, so a gain can't be worked out for it.
    await properties.createProperty(
      {
        display_name: "Family house in Mysuru",
        property_type: "residential",
        size_text: "2,400 sq ft",
        current_value: 9600000,
      },
      people("owner", "Savitri", "Vikram"),
    );
    // Carries no values at all, and its size is free text that holds a survey number besides the
    // area.
    await properties.createProperty(
      {
        display_name: "Coconut grove, Srirangapatna",
        property_type: "agricultural_land",
        size_text: "2.5 acres / Survey no. 42",
      },
      people("owner", "Savitri"),
    );

    await goldSilver.assets.createAsset(
      {
        display_name: "Wedding jewellery",
        asset_type: "gold_jewellery",
        weight_grams: 180,
        purchase_date: "2004-05-21",
        purchase_value: 108000,
        current_value: 1620000,
      },
      people("owner", "Asha"),
    );
    // The weight has a fraction, 24.5 grams, so this record shows whether decimals survive.
    await goldSilver.assets.createAsset(
      {
        display_name: "Dhanteras coins",
        asset_type: "gold_coins_bars",
        weight_grams: 24.5,
        purchase_value: 118000,
        current_value: 235000,
      },
      people("owner", "Meera", "Kabir"),
    );
    // A bond counted in grams like the metal itself: 69980 for 20 grams is 3499 a gram when
    // bought, and 194000 is 9700 a gram now.
    await goldSilver.assets.createAsset(
      {
        display_name: "SGB 2019-20 Series III",
        asset_type: "sgb",
        weight_grams: 20,
        purchase_date: "2019-08-14",
        purchase_value: 69980,
        current_value: 194000,
      },
      people("owner", "Vikram"),
    );
    await goldSilver.assets.createAsset(
      {
        display_name: "Silver lamps and plates",
        asset_type: "silver_jewellery",
        weight_grams: 2150,
        current_value: 228000,
      },
      people("owner", "Savitri"),
    );

    // The registration number is also in the title of the certificate that gets attached to this
    // car; change both together.
    await vehicles.assets.createVehicle(
      {
        display_name: "Family car",
        vehicle_type: "car",
        registration_number: "KA01 MJ 4821",
        purchase_date: "2021-03-18",
        purchase_value: 1145000,
        current_value: 720000,
      },
      people("owner", "Vikram"),
    );
    await vehicles.assets.createVehicle(
      {
        display_name: "Scooter",
        vehicle_type: "two_wheeler",
        registration_number: "KA01 HT 2057",
        purchase_date: "2022-10-05",
        purchase_value: 98000,
        current_value: 62000,
      },
      people("owner", "Asha"),
    );

    // The quantity is text, so it can say more than a number.
    await misc.assets.createAsset(
      {
        display_name: "Mysore painting",
        quantity: "1, framed",
        purchase_value: 45000,
        current_value: 142000,
      },
      people("owner", "Savitri"),
    );
    // The barest record here: a name, a value and an owner.
    await misc.assets.createAsset(
      { display_name: "Grandfather's veena", current_value: 60000 },
      people("owner", "Meera"),
    );
  },
};
