/** The papers of what the family owns, attached to their records. */
import type { EntityTableName } from "../../common/records/documents";
import type { HouseholdRecord } from "../../common/records/household";
import type { HouseholdPart } from "./fill";

export const part: HouseholdPart = {
  needs: ["documents", "deposits", "assets"],
  async add({ document, documentFolder, deposits, realEstate, otherAssets }) {
    const { folders } = await documentFolder.listFolders();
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
      const record = records.find(({ display_name }) => display_name === name)!;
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
  },
};
