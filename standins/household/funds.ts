/** The family's mutual funds, from one statement that goes back sixteen years. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { householdStatement } from "../statements/household-statement";
import { drawStatement } from "../statements/statement-pdf";
import { HOUSEHOLD_DAY, type HouseholdPart } from "./fill";

/**
 * The PDF is locked with this and handed over with the same value, so both uses must go on sharing
 * it.
 */
const PASSWORD = "sample";

export const part: HouseholdPart = {
  needs: ["members"],
  isLong: true,
  async add({ file }, pick) {
    // A fresh folder for each run keeps two runs from writing over one another's statement.pdf.
    const folder = mkdtempSync(join(tmpdir(), "zelvanti-statement-"));
    const path = join(folder, "statement.pdf");
    try {
      const statement = householdStatement(new Date(HOUSEHOLD_DAY));
      writeFileSync(path, await drawStatement(statement, PASSWORD));
      await file.processStatement(await pick(path), PASSWORD);
    } finally {
      // This runs even when drawing or processing fails; recursive is needed because the folder
      // still holds the PDF.
      rmSync(folder, { recursive: true });
    }
  },
};
