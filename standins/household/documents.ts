/** The family's papers, filed in folders; identity documents have theirs attached. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { drawPaper, drawPhoto, type Paper } from "../papers/paper";
import type { HouseholdPart } from "./fill";

/**
 * Draws papers, writes them to a temporary folder and adds them to the vault as if somebody had
 * picked them there. The general papers come from a fixed table, sorted by folder; the identity
 * papers are drawn from what the members' profiles hold, and are attached at once. The general
 * ones stay unattached until the attachments part finds them by filename, so names must agree in
 * both places.
 */
const POLICY = "This schedule is part of the policy. Please keep it in a safe place.";

/** By folder; "" is the vault's root. */
const PAPERS: Record<string, Record<string, Paper>> = {
  "": {
    "Family tree.pdf": {
      title: "The Raos of Mysuru",
      from: "Written down by Savitri Rao",
      entries: { Since: "1887" },
    },
    "Deposit receipt.pdf": {
      title: "Fixed Deposit Receipt",
      from: "HDFC Bank, Jayanagar",
      entries: { Number: "50301142057", Principal: "Rs 1,00,000", "Matures on": "1 January 2026" },
    },
  },
  "Health Insurance": {
    "Family floater 2025.pdf": {
      title: "Family Floater Policy",
      from: "Tulsi Health Insurance",
      entries: { "Sum insured": "Rs 15,00,000", Insured: "Asha, Vikram, Meera and Kabir Rao" },
      text: POLICY,
      pages: 4,
    },
  },
  "Life Insurance": {
    "Term plan Vikram.pdf": {
      title: "Term Life Policy",
      from: "Banyan Life",
      entries: { "Sum assured": "Rs 2,00,00,000", "Life assured": "Vikram Rao" },
      text: POLICY,
      pages: 3,
    },
  },
  "Property Documents": {
    "Sale deed Jayanagar.pdf": {
      title: "Deed of Sale",
      from: "Sub-Registrar, Jayanagar, Bengaluru",
      entries: { "Registered on": "14 August 2012", Purchasers: "Asha Rao, Vikram Rao" },
      pages: 6,
    },
    "Property tax 2024-25.pdf": {
      title: "Property Tax Receipt",
      from: "City Corporation",
      entries: { Paid: "Rs 18,450", Year: "2024-25" },
    },
  },
  "Vehicles Documents": {
    "Registration KA01 MJ 4821.pdf": {
      title: "Certificate of Registration",
      from: "Regional Transport Office, Bengaluru Central",
      entries: { Number: "KA01 MJ 4821", Owner: "Vikram Rao" },
    },
  },
};

/** In each member's own folder. */
const IDENTITY = {
  pan: { table: "pans", name: "PAN card" },
  aadhaar: { table: "aadhaars", name: "Aadhaar" },
  passport: { table: "passports", name: "Passport" },
} as const;

export const part: HouseholdPart = {
  needs: ["members"],
  async add({ document, documentFolder, family }, pick) {
    // The picker takes a path, so the papers have to exist on disk for a while. The random ending
    // of the folder's name keeps two runs apart.
    const desk = mkdtempSync(join(tmpdir(), "zelvanti-papers-"));
    // Read once: a folder made later would not be found below.
    const { folders } = await documentFolder.listFolders();
    const file = async (folderName: string, name: string, content: Uint8Array) => {
      const path = join(desk, name);
      writeFileSync(path, content);
      // A name that no folder bears sends the paper to the root without an error, so a misspelt
      // folder shows up as a misplaced file.
      const folder = folders.find((candidate) => candidate.name === folderName);
      // The very File that the picker returns must be passed on, because the filling recognises it
      // by identity and sends such calls through the page.
      const picked = await pick(path);
      const { documentId } = folder
        ? await documentFolder.addToFolder(picked, folder.id)
        : await documentFolder.addToRoot(picked);
      return documentId;
    };
    try {
      // One at a time, so the papers arrive in the table's order.
      for (const [folder, papers] of Object.entries(PAPERS))
        for (const [name, paper] of Object.entries(papers))
          await file(folder, name, await drawPaper(paper));
      // A picture, not a drawn PDF, so it stands outside the table.
      await file("Property Documents", "House.png", drawPhoto());

      // The profile's full name serves as folder name too, so "Vikram Rao" needs a folder of that
      // name.
      for (const { id, name: member } of await family.listProfiles()) {
        const identity = await family.getProfileIdentity(id);
        for (const [kind, { table, name }] of Object.entries(IDENTITY)) {
          const entry = identity[kind as keyof typeof IDENTITY];
          // Members without this kind of identity document get no paper for it.
          if (!entry) continue;
          // A PAN record keeps its number in `pan`, the other two in `identifier`.
          const number = "pan" in entry ? entry.pan : entry.identifier;
          const entries = { Name: member, Number: number };
          const paper = await drawPaper({ title: name, from: "Government of India", entries });
          // Gives names such as "PAN card Vikram Rao.pdf"; the member's name keeps them from
          // overwriting one another on the desk.
          const documentId = await file(member, `${name} ${member}.pdf`, paper);
          await document.attachToEntity([documentId], table, entry.id);
        }
      }
    } finally {
      // Runs after a failure too, and not before the last upload was awaited, as the files may be
      // read until then.
      rmSync(desk, { recursive: true });
    }
  },
};
