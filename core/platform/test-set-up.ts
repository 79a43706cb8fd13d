/** Once per run of the tests beside the code: builds the thread that they need as a program of its own. */
import { buildProgram } from "./build-program";

export async function setup(): Promise<() => void> {
  const program = await buildProgram("core/store/image-thread-program.ts", "core/image-thread.js");
  process.env.TEST_APPLICATION = program.folder;
  return program.remove;
}
