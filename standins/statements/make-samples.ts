/** `npm run sample`: writes a family's statement to `samples/`, ready to be imported. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { familyStatement } from "./family-statement";
import { drawStatement } from "./statement-pdf";

const PASSWORD = "sample";

const folder = join(process.cwd(), "samples");
mkdirSync(folder, { recursive: true });
const path = join(folder, "family-statement.pdf");
writeFileSync(path, await drawStatement(familyStatement(new Date()), PASSWORD));
console.log(`${path}\nIts password is "${PASSWORD}".`);
