import { join } from "node:path";

/** Of those that don't lie among the others. */
const FOLDERS: Record<string, string> = {
  "explorer.exe": "",
  "powershell.exe": "System32/WindowsPowerShell/v1.0",
};

/**
 * The full path of a program that Windows brings. Windows looks for a bare name in the current folder
 * first, and that may be the one with somebody's downloads.
 */
export function windowsProgram(name: string): string {
  return join(process.env.SystemRoot ?? "C:\\Windows", FOLDERS[name] ?? "System32", name);
}
