/** Builds a program that tests start and kill. */
import { join } from "node:path";
import { afterAll } from "vitest";
import { type BuiltProgram, buildProgram } from "../platform/build-program";

const programs: BuiltProgram[] = [];
afterAll(() => {
  for (const program of programs) program.remove();
});

/** Answers the built file. */
export async function buildTestProgram(entry: string): Promise<string> {
  const program = await buildProgram(entry, "program.mjs");
  programs.push(program);
  return join(program.folder, "program.mjs");
}
