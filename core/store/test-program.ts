/** Builds a program that tests start and kill. */
import { join } from "node:path";
import { afterAll } from "vitest";
import { type BuiltPrograms, buildPrograms } from "../platform/test-build-program";

const programs: BuiltPrograms[] = [];
afterAll(() => {
  for (const program of programs) program.remove();
});

/** Answers the built file. */
export async function buildTestProgram(entry: string): Promise<string> {
  const program = await buildPrograms({ "program.mjs": entry });
  programs.push(program);
  return join(program.folder, "program.mjs");
}
