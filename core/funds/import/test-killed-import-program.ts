/** Saves a statement by the import's own code; the test beside it kills it somewhere on the way. */
import { readFileSync, writeSync } from "node:fs";
import { useTestPlatform } from "../../platform/test-platform";
import { DatabaseService } from "../../store/database";
import { saveStatement } from "./statement-save";

const [folder, key, statement] = process.argv.slice(-3) as [string, string, string];
useTestPlatform({ folder });
await DatabaseService.getInstance().openDatabase(Buffer.from(key, "hex"));
const parsed = JSON.parse(readFileSync(statement, "utf8"));
writeSync(1, "begins ");
saveStatement(parsed, new Map());
writeSync(1, "saved");
setInterval(() => {}, 1000);
