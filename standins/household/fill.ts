/**
 * The stand-in household, put into a signed-in vault as people would: by the pages' own requests. Each
 * feature has one file beside this one, which is found by itself and exports its `part`:
 *
 *     export const part: HouseholdPart = {
 *       needs: ["members"],
 *       async add({ notes }) {
 *         await notes.create({ title: "Bank locker" });
 *       },
 *     };
 */
import { basename } from "node:path";
import type { BridgeApi } from "../../common/bridge/desktop-bridge";
import type { FamilyProfile } from "../../common/records/family";
import type { EntityRole } from "../../common/records/household";
import type { PortalDataReadyOutcome } from "../../common/records/portals";
import type { CaptureName } from "../../core/directions";
import type { EventPayloads } from "../../core/notices/event-broadcaster";

/** The day as of which its records are written; the vault opens on it. */
export const HOUSEHOLD_DAY = "2025-06-15";

export interface HouseholdPart {
  /** Files of this folder, without ".ts", whose records must be there first. */
  needs?: string[];
  /** Takes the core long: the others don't wait for it. */
  isLong?: boolean;
  /** Begins at once; the first operation, file or capture waits until it is this part's turn. */
  add(api: HouseholdApi, pick: PickFile, capture: Capture): Promise<void>;
}

/** The pages' own operations. One that fails ends the filling, so only successes are answered. */
export type HouseholdApi = Succeeding<BridgeApi>;

type Succeeding<Group> = {
  [Name in keyof Group]: Group[Name] extends (...args: infer Args) => Promise<infer Answer>
    ? (...args: Args) => Promise<Exclude<Answer, { success: false } | { status: "error" }>>
    : Succeeding<Group[Name]>;
};

/** Turns a file of this computer into what an operation gets when somebody picks it in the page. */
export type PickFile = (path: string) => Promise<File>;

/** Brings home what a portal's window would have read, and fails unless it was saved. */
export type Capture = <Name extends CaptureName>(
  name: Name,
  payload: EventPayloads[Name],
) => Promise<void>;

/** Links a record to members by their first names: `people("owner", "Asha", "Vikram")`. */
export function membersIn(family: readonly FamilyProfile[]) {
  return (role: EntityRole, ...names: string[]) =>
    names.map((name, display_order) => {
      const member = family.find((each) => each.name === `${name} Rao`);
      if (!member) throw new Error(`${name} isn't in the family`);
      return { profile_id: member.id, role, display_order };
    });
}

type Call = (operation: string, ...args: unknown[]) => Promise<unknown>;

/** What it takes of the running application. */
interface Filled {
  direct(name: "request", ...call: Parameters<Call>): Promise<unknown>;
  call: Call;
  pick: PickFile;
  emitCapture(...capture: Parameters<Capture>): Promise<PortalDataReadyOutcome>;
}

const parts = import.meta.glob<HouseholdPart>(["./*.ts", "!./fill.ts", "!./*.test.ts"], {
  eager: true,
  import: "part",
});

/**
 * One part after the other, as lists show some records in the order in which they came. Files can be
 * picked once the window is open.
 */
export async function fillHousehold(
  app: Filled,
  ready: Promise<unknown>,
  isOpen: Promise<unknown>,
): Promise<void> {
  const files = new Set<unknown>();
  const pick = async (path: string) => {
    await isOpen;
    const file = await app.pick(path);
    files.add(file);
    return file;
  };
  // Only the page can hand a picked file over.
  const call: Call = (operation, ...args) =>
    args.some((arg) => files.has(arg))
      ? app.call(operation, ...args)
      : app.direct("request", operation, ...args);

  const added = new Map<string, Promise<void>>();
  let last = ready;
  for (const name of inOrder()) {
    const { needs = [], isLong, add } = partNamed(name);
    const turn = isLong ? Promise.all([ready, ...needs.map((each) => added.get(each))]) : last;
    const adding = add(
      succeeding((...args) => turn.then(() => call(...args)), "") as HouseholdApi,
      (path) => turn.then(() => pick(path)),
      (name, payload) => turn.then(() => capture(app, name, payload)),
    );
    added.set(name, adding);
    if (!isLong) last = adding;
  }
  await Promise.all(added.values());
}

/** Every part behind those that it needs. */
function inOrder(): Set<string> {
  const names = new Set<string>();
  const take = (name: string) => {
    for (const needed of partNamed(name).needs ?? []) take(needed);
    names.add(name);
  };
  for (const file of Object.keys(parts)) take(basename(file, ".ts"));
  return names;
}

function partNamed(name: string): HouseholdPart {
  const part = parts[`./${name}.ts`];
  if (!part) throw new Error(`The household has no part "${name}"`);
  return part;
}

async function capture(app: Filled, ...[name, payload]: Parameters<Capture>): Promise<void> {
  const { outcome, error, message } = await app.emitCapture(name, payload);
  if (outcome !== "saved")
    throw new Error(`The household's ${name}: ${outcome} ${error ?? message ?? ""}`);
}

/** A group of operations, or one of them: which it is shows when it is called. */
function succeeding(call: Call, path: string): unknown {
  return new Proxy(() => {}, {
    get: (_target, name) => succeeding(call, path ? `${path}.${String(name)}` : String(name)),
    async apply(_target, _self, args) {
      const answer = await call(path, ...args);
      const { success, status, blocked } = (answer ?? {}) as Record<string, unknown>;
      if (success !== false && status !== "error" && !blocked) return answer;
      throw new Error(`The household's ${path} failed: ${JSON.stringify(answer)}`);
    },
  });
}
