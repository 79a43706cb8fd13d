/** Notes: the two that every vault begins with, written by now, and some more. */
import { plainTextToNoteDocJson } from "../../common/note-bodies";
import type { HouseholdPart } from "./fill";

/**
 * Each entry becomes one line of the note that is first in the list.
 */
const CONTACTS = [
  "If anything happens to both of us, please call Savitri first.",
  "Family doctor: Dr. Kamath, 080 2655 0199",
  "Advocate: S. Iyengar, 9800011122",
  "Accountant: Priya & Co., 9800011133",
];
const LOCKER = ["State Bank, Jayanagar 4th Block, locker 218.", "The key is with Asha."];

const MORE: Record<string, string[]> = {
  "Gas and water": ["Customer number 4821 7730", "Valve behind the washing machine"],
  "School fees": ["Due in April, August and December.", "Kabir's form teacher: Ms. D'Souza"],
  "Where the originals are": ["Deeds: bank locker", "Passports: drawer in the study"],
};

export const part: HouseholdPart = {
  async add({ notes }) {
    // Joins the lines with line breaks before conversion, since a note's body is stored as a JSON
    // document and not as plain text.
    const body = (lines: string[]) => plainTextToNoteDocJson(lines.join("\n"));
    // The two existing notes are told apart by position alone, so they must be read before any
    // others are created.
    const [contacts, locker] = await notes.list();
    // A vault with fewer notes simply skips the update; nothing is created in its place.
    if (contacts) await notes.update(contacts.id, { body: body(CONTACTS) });
    if (locker) await notes.update(locker.id, { body: body(LOCKER) });
    for (const [title, lines] of Object.entries(MORE))
      await notes.create({ title, body: body(lines) });
  },
};
