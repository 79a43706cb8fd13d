/**
 * Computers that share one vault through one Google account, and the time that passes for them all.
 * The household is set up once; every story then begins from the same state.
 */
import { randomBytes } from "node:crypto";
import { cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type GoogleDouble, startGoogleDouble } from "../google/google-double";
import { Computer, type ComputerSetup } from "./computer";
import { forgetPastListings, type HeldRequest } from "./line";
import type { View } from "./program";

const EMAIL = "asha@example.com";
const AMPLE = 15 * 1024 ** 3;
const SEARCH_DELAY_MS = 5_000;
const MOST_QUIET_ROUNDS = 40;

interface DriveFile {
  id: string;
  name: string;
  base64: string;
  createdTime: string;
  modifiedTime: string;
}

export class Household {
  readonly email = EMAIL;
  now = Date.parse("2025-01-02T03:04:05.678Z");
  google!: GoogleDouble;
  computers: Computer[] = [];
  private readonly root = mkdtempSync(join(tmpdir(), "zelvanti-household-"));
  private files: DriveFile[] = [];

  get a(): Computer {
    return this.computers[0] as Computer;
  }

  get b(): Computer {
    return this.computers[1] as Computer;
  }

  /** A makes the vault, types "first" and backs up; the others join; all are signed out. */
  static async setUp(names = ["A", "B"]): Promise<Household> {
    const household = new Household();
    household.google = await startGoogleDouble({ now: () => household.now });
    const key = (bytes: number) => randomBytes(bytes).toString("base64");
    const keys = { oek: key(32), bek: key(32), ebk: key(60) };
    const computer = (name: string): Computer => {
      const setup: ComputerSetup = {
        name,
        folder: household.folder(name),
        keys: { ...keys, dek: key(32) },
        salt: "ab".repeat(32),
        email: EMAIL,
      };
      return new Computer(household.google, setup);
    };
    household.computers = names.map(computer);
    for (const each of household.computers) {
      each.line.isOpen = true;
      await each.switchOn(household.now);
      if (each === household.a) await each.do("createVault");
      else await each.during(each.do("joinVault"), household.now);
      await household.quiet();
      if (each === household.a) await each.do("type", "first");
      await household.quiet();
      await each.do("signOut");
      await household.quiet();
      await each.kill();
      cpSync(each.setup.folder, household.folder(`${each.name} at first`), { recursive: true });
    }
    const { google } = household;
    household.files = google.files(EMAIL).map(({ id, name, createdTime, modifiedTime }) => {
      return { id, name, createdTime, modifiedTime, base64: google.read(EMAIL, id) ?? "" };
    });
    return household;
  }

  /** Back to where every story begins. */
  async startAnew(): Promise<void> {
    for (const computer of this.computers) {
      await computer.kill();
      computer.crashes.length = 0;
      computer.line.isOpen = false;
      computer.line.isOffline = false;
      computer.line.speed = Number.POSITIVE_INFINITY;
      computer.clockError = 0;
      const { folder } = computer.setup;
      rmSync(folder, { recursive: true, force: true });
      cpSync(this.folder(`${computer.name} at first`), folder, { recursive: true });
    }
    this.google.calm();
    this.google.forgetRequests();
    forgetPastListings(this.google);
    this.google.remove(EMAIL);
    this.google.setStorageLimit(EMAIL, AMPLE);
    this.google.delaySearch(SEARCH_DELAY_MS, 1);
    for (const file of this.files) this.google.place(EMAIL, file);
  }

  async close(): Promise<void> {
    for (const computer of this.computers) await computer.close();
    await this.google.close();
    rmSync(this.root, { recursive: true, force: true });
  }

  /** Time passes, and everybody does what is due. */
  async wait(ms: number): Promise<void> {
    this.now += ms;
    for (const computer of this.computers) await computer.rest(this.now);
  }

  /** Lets everything on the lines through, and goes on until nobody has asked Google anything for a while. */
  async quiet(): Promise<void> {
    let silentRounds = 0;
    for (let round = 0; round < MOST_QUIET_ROUNDS && silentRounds < 2; round++) {
      const before = this.google.requests().length;
      for (const { line } of this.computers) line.isOpen = true;
      await this.wait(6_000);
      silentRounds = this.google.requests().length === before ? silentRounds + 1 : 0;
    }
  }

  // --- what a person does, until nothing moves any more --------------------------------------------

  async see(computer: Computer): Promise<View> {
    await this.quiet();
    return computer.do("look");
  }

  async signIn(computer: Computer): Promise<View> {
    if (!computer.isOn) await computer.switchOn(this.now);
    await computer.do("signIn");
    return this.see(computer);
  }

  async signOut(computer: Computer): Promise<void> {
    await computer.do("signOut");
    await this.quiet();
  }

  /** "Finish the update", which signs out. */
  async finish(computer: Computer): Promise<void> {
    const { gates } = await this.see(computer);
    if (gates.dataUpToDate !== "signInRequired") {
      throw new Error(`${computer.name} has no newer data: ${JSON.stringify(gates)}`);
    }
    await computer.do("finish");
    await this.quiet();
  }

  /** Lets a computer work until it sends that request, which stays on its way. */
  async holdBack(computer: Computer, label: string, begin: () => unknown): Promise<HeldRequest> {
    if (!computer.isOn) await computer.switchOn(this.now);
    const { line } = computer;
    line.isOpen = false;
    await begin();
    for (let round = 0; round < 200; round++) {
      await this.wait(1_000);
      const found = line.held.find((held) => held.label === label);
      if (found) return found;
      for (const held of [...line.held]) {
        await line.letIn(held);
        line.deliver(held);
      }
    }
    throw new Error(`${computer.name} never came to "${label}"`);
  }

  /** An image of the computer's disk, as it is now. */
  keepImageOf({ name, setup }: Computer): void {
    rmSync(this.folder(`${name} as image`), { recursive: true, force: true });
    cpSync(setup.folder, this.folder(`${name} as image`), { recursive: true });
  }

  /** Puts the whole computer back to its last image; it has to be off. */
  restoreFromImage({ name, setup }: Computer): void {
    rmSync(setup.folder, { recursive: true, force: true });
    cpSync(this.folder(`${name} as image`), setup.folder, { recursive: true });
  }

  private folder(name: string): string {
    return join(this.root, name);
  }
}
