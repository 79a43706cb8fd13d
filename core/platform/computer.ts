/** What the operating system tells about this computer and this user. */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { homedir, hostname } from "node:os";
import { join } from "node:path";
import type { OsName } from "./platform";
import { setting } from "./settings";
import { windowsProgram } from "./windows-programs";

export function osName(): OsName {
  if (process.platform === "darwin" || process.platform === "win32") return process.platform;
  return setting("ZELVANTI_OS") === "darwin" ? "darwin" : "win32";
}

/** Where each system keeps what belongs to one user's applications. */
export function userDataFolder(): string {
  const chosen = setting("ZELVANTI_DATA_FOLDER");
  if (chosen) return chosen;
  if (process.platform === "darwin")
    return join(homedir(), "Library", "Application Support", "Zelvanti");
  if (process.platform === "win32")
    return join(process.env.APPDATA ?? join(homedir(), "AppData", "Roaming"), "Zelvanti");
  return join(process.env.XDG_CONFIG_HOME ?? join(homedir(), ".config"), "zelvanti");
}

export function computerName(): string {
  return setting("ZELVANTI_COMPUTER_NAME") ?? hostname().replace(/\.local$/, "");
}

let knownHardware: string | null = null;

/** A text that a copied disk doesn't take along to another computer; empty when the system has none. */
export function hardwareId(): string {
  knownHardware ??= setting("ZELVANTI_HARDWARE_ID") ?? readHardwareId();
  return knownHardware;
}

function readHardwareId(): string {
  try {
    if (process.platform === "darwin") {
      const output = execFileSync("ioreg", ["-rd1", "-c", "IOPlatformExpertDevice"]).toString();
      return /"IOPlatformUUID" = "([^"]+)"/.exec(output)?.[1] ?? "";
    }
    if (process.platform === "win32") {
      // The board's own id, noted at each start of Windows; "MachineGuid" stays with the disk.
      const reg = windowsProgram("reg.exe");
      const key = "HKLM\\SYSTEM\\HardwareConfig";
      const output = execFileSync(reg, ["query", key, "/v", "LastConfig"]).toString();
      return /LastConfig\s+REG_SZ\s+(\S+)/.exec(output)?.[1] ?? "";
    }
    return readFileSync("/etc/machine-id", "utf8").trim();
  } catch {
    return "";
  }
}

/** Only Windows lets a program that wasn't installed take over a kind of link. */
export function registerLinkScheme(scheme: string, command: string[]): void {
  if (process.platform !== "win32")
    throw new Error("This system hands links only to installed applications");
  const reg = windowsProgram("reg.exe");
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  // A backslash before the closing quote would take it for a part of the name.
  const line = [...command, "%1"].map((part) => `"${part.replace(/\\$/, "\\\\")}"`).join(" ");
  execFileSync(reg, ["add", key, "/ve", "/d", `URL:${scheme}`, "/f"]);
  execFileSync(reg, ["add", key, "/v", "URL Protocol", "/d", "", "/f"]);
  execFileSync(reg, ["add", `${key}\\shell\\open\\command`, "/ve", "/d", line, "/f"]);
}
