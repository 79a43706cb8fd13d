/** Once per run of the tests beside the code: builds the threads that they need as programs of their own. */
import { buildPrograms } from "./test-build-program";

export async function setup(): Promise<() => void> {
  const programs = await buildPrograms({
    "core/image-thread.js": "core/store/image-thread-program.ts",
    "core/statement-thread.js": "core/funds/statements/statement-thread-program.ts",
  });
  process.env.TEST_APPLICATION = programs.folder;
  return programs.remove;
}
