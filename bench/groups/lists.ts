/** How quickly the pages arrange long lists while somebody types a search. */
import type { VaultDocument, VaultFolder } from "../../common/records/documents";
import { buildVaultListModel, sortVaultFolders } from "../../ui/shell/papers/vault-list";
import { compare, type Measurement } from "../measurement";

const FOLDERS = 200;
const FILES = 10_000;

/**
 * Builds everything in memory, without vault or page, and compares arranging the whole list with a
 * bare sort of the same names.
 */
export async function measure(): Promise<Measurement[]> {
  // Steps through all places in a scattered order, so that nothing comes sorted.
  const files = Array.from({ length: FILES }, (_, place) => {
    const number = (place * 7919) % FILES;
    // Only these two fields exist; the cast hides that from the compiler. Code measured here that
    // reads another field would get undefined.
    return { id: `${number}`, originalFilename: `Policy ${number} of the family.pdf` };
  }) as VaultDocument[];
  const folders = Array.from({ length: FOLDERS }, (_, place) => {
    // 37 and 200 have no common factor, so every id from 0 to 199 occurs once: place 1 gives 37
    // and place 6 gives 22.
    const id = (place * 37) % FOLDERS;
    return { id, name: `Folder ${id}` };
  }) as VaultFolder[];
  // Deals the files out by their place, 50 to each folder.
  const contents = new Map(
    folders.map(({ id }) => [id, files.filter((_, place) => place % FOLDERS === id)]),
  );
  // toSorted() below works on a copy, so every run begins with the same unsorted names.
  const names = files.map(({ originalFilename }) => originalFilename);
  const collator = new Intl.Collator(undefined, { sensitivity: "base" });
  return [
    {
      name: "list of 10,000 vault documents in 200 folders / sorting their names",
      ratio: await compare(
        async () => void buildVaultListModel([], sortVaultFolders(folders), contents, ""),
        async () => void names.toSorted(collator.compare),
      ),
      aim: 1.5,
    },
  ];
}
