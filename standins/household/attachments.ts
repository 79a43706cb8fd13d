/** The papers of what the family owns, attached to their records. */
import type { EntityTableName } from "../../common/records/documents";
import type { HouseholdRecord } from "../../common/records/household";
import type { HouseholdPart } from "./fill";

/**
 * Links papers that are already in the vault to the records they belong to. It gathers the
 * documents of the root and of the folders into one list, then looks up records by display name
 * and papers by filename. The parts it needs must have finished, as it creates neither records nor
 * papers.
 */
export const part: HouseholdPart = {
  needs: ["documents", "deposits", "assets", "insurance"],
  async add({ document, documentFolder, deposits, realEstate, otherAssets, insurance }) {
    const { folders } = await documentFolder.listFolders();
    // Folder listings don't include the root's files here, so the root is asked for separately.
    const places = await Promise.all([
      documentFolder.listRootFiles(),
      ...folders.map(({ id }) => documentFolder.listFolderFiles(id)),
    ]);
    const papers = places.flatMap(({ documents }) => documents);
    const attach = (
      table: EntityTableName,
      records: readonly HouseholdRecord[],
      name: string,
      ...files: string[]
    ) => {
      // A name that no record bears gives undefined in spite of the "!", and reading its id below
      // then throws.
      const record = records.find(({ display_name }) => display_name === name)!;
      // A filename that isn't found is left out without an error, and the ids follow the order of
      // the listing, not of the arguments.
      const attached = papers.filter(({ originalFilename }) => files.includes(originalFilename));
      const ids = attached.map(({ id }) => id);
      return document.attachToEntity(ids, table, record.id);
    };

    const fixed = await deposits.fixedDeposits.listDeposits();
    await attach(
      "fixed_deposits",
      fixed.deposits.map(({ deposit }) => deposit),
      "Emergency fund",
      "Deposit receipt.pdf",
    );
    const { properties } = await realEstate.properties.listProperties();
    // Three papers go to one record in a single request, the photo among them.
    await attach(
      "real_estate_properties",
      properties.map(({ property }) => property),
      "Jayanagar flat",
      "Sale deed Jayanagar.pdf",
      "Property tax 2024-25.pdf",
      "House.png",
    );
    const { vehicles } = await otherAssets.vehicles.assets.listVehicles();
    await attach(
      "vehicles",
      vehicles.map(({ vehicle }) => vehicle),
      "Family car",
      "Registration KA01 MJ 4821.pdf",
    );
    const life = await insurance.life.listPolicies();
    // This name and the floater's below must match what the insurance part creates.
    await attach(
      "life_insurance_policies",
      life.policies.map(({ policy }) => policy),
      "Vikram's term plan",
      "Term plan Vikram.pdf",
    );
    const health = await insurance.health.listPolicies();
    await attach(
      "health_insurance_policies",
      health.policies.map(({ policy }) => policy),
      "Family floater",
      "Family floater 2025.pdf",
    );
  },
};
