/**
 * `npm run bench`: every measurement, or those whose group is named (`npm run bench store`). Each file
 * in `groups/` is a group. It only tells; how busy the machine is must not decide about a change.
 */
import type { Measurement } from "./measurement";

const groups = import.meta.glob<{ measure(): Promise<Measurement[]> }>("./groups/*.ts");

async function run(names: string[]): Promise<void> {
  for (const [file, load] of Object.entries(groups)) {
    const group = file.slice("./groups/".length, -".ts".length);
    if (names.length > 0 && !names.includes(group)) continue;
    const { measure } = await load();
    for (const { name, ratio, aim } of await measure())
      console.log(`${ratio.toFixed(2).padStart(6)}  (aim ${aim})  ${name}`);
  }
}

const args = process.argv.slice(2);
if (args[0] === "--bare-window") await (await import("./groups/window")).openBareWindow();
else if (args[0] === "--backing-up") await (await import("./groups/backup")).backUpLargeVault();
else if (args[0] === "--bare-text") await (await import("./groups/statements")).extractBareText();
else await run(args);
