/**
 * `npm run bench`: every measurement, or those whose group is named (`npm run bench store`). It only
 * tells; how busy the machine is must not decide about a change.
 */
import type { Measurement } from "./measurement";
import { measureStatements } from "./statements";
import { measureStore } from "./store";
import { measureWindow, openBareWindow } from "./window";

const GROUPS: Record<string, () => Promise<Measurement[]>> = {
  window: measureWindow,
  store: measureStore,
  statements: measureStatements,
};

async function run(names: string[]): Promise<void> {
  for (const [name, measure] of Object.entries(GROUPS)) {
    if (names.length > 0 && !names.includes(name)) continue;
    for (const { name, ratio, aim } of await measure())
      console.log(`${ratio.toFixed(2).padStart(6)}  (aim ${aim})  ${name}`);
  }
}

const args = process.argv.slice(2);
await (args[0] === "--bare-window" ? openBareWindow() : run(args));
