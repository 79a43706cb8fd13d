/** Starts cores that die at a chosen write, for tests, and keeps the folders in which they ran. */
import { execFile } from "node:child_process";
import { cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll } from "vitest";
import type { OAuthTokenSet } from "../../core/keys/key-ring-store";
import { useQuickPasswordKeys } from "../../core/security/test-computer";
import type { DyingCoreAnswer, DyingCoreTask } from "../../core/security/test-dying-core";
import { buildTestProgram } from "../../core/store/test-program";

interface Google {
  settings(): Record<string, string>;
  tokensFor(email: string): OAuthTokenSet;
}

const root = mkdtempSync(join(tmpdir(), "zelvanti-killed-"));
afterAll(() => rmSync(root, { recursive: true, force: true }));
let program: string;

/** What the test itself encrypts from then on is for these cores too. */
export async function buildDyingCore(): Promise<void> {
  useQuickPasswordKeys();
  const entry = "../../core/security/test-dying-core.ts";
  program = await buildTestProgram(resolve(import.meta.dirname, entry));
}

export function newFolder(): string {
  return mkdtempSync(join(root, "computer-"));
}

export function copyOf(folder: string): string {
  const copy = newFolder();
  cpSync(folder, copy, { recursive: true });
  return copy;
}

/** The signal kills it, like a write that it doesn't live to see. */
export function runDyingCore(
  google: Google,
  email: string,
  given: DyingCoreTask,
  signal?: AbortSignal,
): Promise<DyingCoreAnswer> {
  const task = { account: { email, tokens: google.tokensFor(email) }, ...given };
  const env = { ...process.env, ...google.settings() };
  return new Promise((answer, fail) => {
    execFile(
      process.execPath,
      [program, JSON.stringify(task)],
      { env, signal, killSignal: "SIGKILL" },
      (error, output, errorOutput) => {
        if (error) fail(new Error(error.signal ?? errorOutput));
        else answer(JSON.parse(output));
      },
    );
  });
}
