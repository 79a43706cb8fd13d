/**
 * Where small secrets of this user lie: in the system's own credential store on macOS and Windows.
 * Other systems have none that outlives a restart for certain, so there a private file in the data
 * folder stands in.
 */
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { AsyncEntry } from "@napi-rs/keyring";
import type { CredentialStore } from "./platform";
import { rename } from "./rename.mjs";
import { setting } from "./settings";

/** The one name under which the application's entries stand there. Never change it. */
export const CREDENTIAL_SERVICE = "Zelvanti";

/**
 * A data folder chosen by a setting brings its own store: its vault must never touch the keys of
 * the vault in the usual place.
 */
export function openCredentialStore(
  dataFolder: string,
  report: (line: string) => void,
): CredentialStore {
  const hasSystemStore = process.platform === "darwin" || process.platform === "win32";
  if (hasSystemStore && !setting("ZELVANTI_DATA_FOLDER")) return systemStore;
  const path = join(dataFolder, "credentials.json");
  report(`Credentials are kept in a file that only this user can read: ${path}`);
  return new CredentialFile(path);
}

const systemStore: CredentialStore = {
  set: (service, account, value) => new AsyncEntry(service, account).setPassword(value),
  get: async (service, account) => (await new AsyncEntry(service, account).getPassword()) ?? null,
  delete: (service, account) => new AsyncEntry(service, account).deletePassword(),
};

type Entries = Record<string, Record<string, string>>;

/** Reads the file at every call, so a change is never made on top of something outdated. */
export class CredentialFile implements CredentialStore {
  constructor(private readonly path: string) {}

  async set(service: string, account: string, value: string): Promise<void> {
    const entries = this.read();
    entries[service] = { ...entries[service], [account]: value };
    this.write(entries);
  }

  async get(service: string, account: string): Promise<string | null> {
    return this.read()[service]?.[account] ?? null;
  }

  async delete(service: string, account: string): Promise<boolean> {
    const entries = this.read();
    const { [account]: deleted, ...kept } = entries[service] ?? {};
    if (deleted === undefined) return false;
    this.write({ ...entries, [service]: kept });
    return true;
  }

  /** A file that can't be read or understood fails the call: taken for empty, it would be lost. */
  private read(): Entries {
    let text: string;
    try {
      text = readFileSync(this.path, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return {};
      throw error;
    }
    try {
      return JSON.parse(text) as Entries;
    } catch {
      throw new Error(`The credentials file is damaged: ${this.path}`);
    }
  }

  /** Whole or not at all, also after a power cut. */
  private write(entries: Entries): void {
    const temporary = `${this.path}.tmp`;
    mkdirSync(dirname(this.path), { recursive: true });
    rmSync(temporary, { force: true });
    const file = openSync(temporary, "wx", 0o600);
    try {
      writeFileSync(file, JSON.stringify(entries, null, 2));
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    rename(temporary, this.path);
  }
}
