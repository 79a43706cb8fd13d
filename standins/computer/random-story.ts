/**
 * A random story of a few computers: edits, backups, sign-ins, take-overs, kills, naps and a bad line,
 * in any order. Some answers of Drive are wrong, and a computer that has said "synced" may never come
 * back. Afterwards all trouble stops and the others are used as anyone would. Then nothing that was
 * typed may be gone without a word, and no computer may stay read-only. The same number tells the
 * same story.
 *
 * An evening has no mishaps: people take the editing over from each other while somebody types. There,
 * only what was typed in the half minute after it may be missing, and what hadn't been backed up before.
 */

import { seededRandom } from "../random-numbers";
import type { Computer } from "./computer";
import type { Household } from "./household";
import { type HeldRequest, type Lie, SLOW_LINE } from "./line";
import type { View } from "./program";
import { StoryDocuments } from "./story-documents";

/** What one step takes, from story to story; a request is answered within a few of them. */
const STEPS_MS = [150, 300, 800];
/** In every third story, one computer has a slow line. */
const SLOW_STORIES = 3;
/** Drive finds a new file by its name up to so much later. */
const SEARCH_DELAYS_MS = [...Array(8).fill(5_000), 20_000, 60_000];
/** After so many steps a small request goes on by itself. */
const MOST_STEPS_ON_THE_LINE = 5;
/** After a wrong answer Drive tells the truth for so many steps. */
const STEPS_BETWEEN_LIES = 40;
/** So long a computer may not know that another one has taken over. */
const MOST_UNAWARE_MS = 31_000;

/** "wild": also with wrong clocks, lapsed sign-ins, full drives, restored disks and long naps. */
export type StoryKind = "random" | "evening" | "wild";

interface Member {
  computer: Computer;
  view: View | null;
  isAsleep: boolean;
  /** There is an old image of its disk. */
  hasImage: boolean;
  /** Everything in its vault, once it has said that this is synced. */
  synced: Set<string> | null;
  /** Since when it can be typed on although the edit lock isn't its own any more. */
  unawareSince: number | null;
  /** What "Finish update" said about the edits here, when it was pressed last. */
  saidWhatIsLacking: boolean;
}

type Event = { says: string; weight: number; run: () => unknown };

export interface StoryOutcome {
  log: string[];
  faults: string[];
  keptAside: number;
}

export async function tellStory(
  household: Household,
  seed: number,
  steps: number,
  kind: StoryKind = "random",
  searchDelayMs = SEARCH_DELAYS_MS[seed % SEARCH_DELAYS_MS.length] as number,
): Promise<StoryOutcome> {
  await household.startAnew();
  household.google.delaySearch(searchDelayMs, seed);
  return new Story(household, seed, kind).tell(steps);
}

class Story {
  private readonly log: string[] = [];
  private readonly faults: string[] = [];
  private members: Member[];
  private readonly typed = new Set(["first"]);
  private readonly documents = new StoryDocuments(this.typed);
  private readonly mentioned = new Set<string>();
  private readonly copies = new Set<string>();
  private readonly everSynced = new Set<string>();
  /** Requests of a computer that is off by now, still on their way through the network. */
  private strays: HeldRequest[] = [];
  private steps = 0;
  private edits = 0;
  private lastLie = -STEPS_BETWEEN_LIES;
  private isLate = false;
  private isSomebodyLost = false;
  private readonly stepMs: number;
  private readonly chance: (probability: number) => boolean;
  private readonly pick: (weights: number[]) => number;

  constructor(
    private readonly household: Household,
    private readonly seed: number,
    private readonly kind: StoryKind,
  ) {
    this.members = household.computers.map((computer) => ({
      computer,
      view: null,
      isAsleep: false,
      hasImage: false,
      synced: null,
      unawareSince: null,
      saidWhatIsLacking: false,
    }));
    for (const { line } of household.computers) line.isOpen = this.isEvening;
    this.stepMs = STEPS_MS[seed % STEPS_MS.length] as number;
    const turn = seed / SLOW_STORIES;
    if (Number.isInteger(turn)) {
      const { computer } = this.members[turn % this.members.length] as Member;
      computer.line.speed = SLOW_LINE;
    }
    // Small numbers as they are would begin alike.
    const random = seededRandom(seed * 2654435761);
    this.chance = (probability) => random() < probability;
    this.pick = (weights) => {
      let rest = random() * weights.reduce((sum, weight) => sum + weight, 0);
      return weights.findIndex((weight) => {
        rest -= weight;
        return rest < 0;
      });
    };
  }

  private get isWild(): boolean {
    return this.kind === "wild";
  }

  private get isEvening(): boolean {
    return this.kind === "evening";
  }

  async tell(steps: number): Promise<StoryOutcome> {
    while (this.steps++ < steps) {
      this.isLate = this.steps > steps / 2;
      await this.step();
    }
    this.say("--- all trouble stops");
    await this.settle();
    for (const computer of this.household.computers) {
      for (const crash of computer.crashes) this.faults.push(`CRASH ${computer.name} ${crash}`);
    }
    return { log: this.log, faults: this.faults, keptAside: this.mentioned.size };
  }

  // --- trouble -----------------------------------------------------------------------------------

  private async step(): Promise<void> {
    const overdue = this.overdueRequest();
    if (overdue) await overdue();
    else {
      const events = this.possibleEvents();
      const event = events[this.pick(events.map(({ weight }) => weight))];
      if (event) {
        this.say(event.says);
        await event.run();
      }
    }
    await this.pass(this.stepMs);
  }

  private eveningEvents(): Event[] {
    const pass = (seconds: number, weight: number) => {
      return { says: `${seconds} s pass`, weight, run: () => this.pass(seconds * 1000) };
    };
    const events: Event[] = [pass(2, 6), pass(6, 2), pass(35, 1)];
    for (const member of this.members) {
      events.push(...this.userEvents(member));
      if (!member.view?.canWrite) continue;
      events.push(...this.documents.events(member.computer));
      for (const other of this.members) {
        if (!this.buttons(other).includes("take over")) continue;
        const says = `${other.computer.name} takes over while ${member.computer.name} types on`;
        events.push({ says, weight: 3, run: () => this.typeThrough(member, other) });
      }
    }
    return events;
  }

  /** Without a pause for a backup, which would find out. */
  private async typeThrough(typist: Member, other: Member): Promise<void> {
    await this.press(other, "take over");
    for (let seconds = 0; seconds < 45; seconds += 3) {
      await this.pass(3_000);
      await this.press(typist, "type");
    }
  }

  private possibleEvents(): Event[] {
    if (this.isEvening) return this.eveningEvents();
    const events: Event[] = this.strays.map((stray) => ({
      says: `   (late) ${stray.label}`,
      weight: 6,
      run: () => {
        this.strays = this.strays.filter((other) => other !== stray);
        return stray.send();
      },
    }));
    for (const member of this.members) {
      events.push(...this.requestEvents(member), ...this.userEvents(member));
      events.push(...this.mishaps(member));
    }
    events.push({ says: "6 s pass", weight: 3, run: () => this.pass(6_000) });
    events.push({ says: "35 s pass", weight: 1, run: () => this.passLong(35_000) });
    if (this.chance(0.3)) {
      events.push({ says: "5 min pass", weight: 1, run: () => this.passLong(301_000) });
    }
    if (this.chance(0.05)) {
      const { google, email } = this.household;
      const run = () => google.remove(email);
      events.push({ says: "the hidden application data is deleted", weight: 1, run });
    }
    if (this.chance(0.002)) {
      events.push({ says: "the board is damaged", weight: 1, run: () => this.damageBoard() });
    }
    if (this.isWild) events.push(...this.wildEvents());
    return events;
  }

  private wildEvents(): Event[] {
    const { google, email } = this.household;
    const events: Event[] = [];
    const may = (probability: number, says: string, run: () => unknown) => {
      if (this.chance(probability)) events.push({ says, weight: 1, run });
    };
    may(0.01, "everybody's Google sign-in is taken back", () => google.revokeAccess(email));
    may(0.01, "the drive is full", () => google.setStorageLimit(email, 1000));
    may(0.04, "the drive has room", () => google.setStorageLimit(email, 1e10));
    may(0.05, "the hidden application data is deleted", () => google.remove(email));
    if (this.members.some(({ isAsleep }) => isAsleep)) {
      may(0.05, "a day passes", () => this.passLong(86_400_000));
    }
    return events;
  }

  private wildMishaps(member: Member): Event[] {
    const { computer, view } = member;
    const { name } = computer;
    const events: Event[] = [];
    const may = (probability: number, says: string, run: () => unknown) => {
      if (this.chance(probability)) events.push({ says: `${name} ${says}`, weight: 1, run });
    };
    const hours = [-30, -2, -0.05, 0, 3, 50][this.pick([1, 1, 1, 2, 1, 1])] ?? 0;
    may(0.03, `has its clock ${hours} h ahead`, () => this.setClock(computer, hours));
    may(0.03, "is copied to a disk image", () => {
      this.household.keepImageOf(computer);
      member.hasImage = true;
    });
    // What was never sent, the household itself throws away with the disk.
    const isSpared = view?.isSignedIn && !view.hasUnsentEdits && view.keptCopies.length === 0;
    if (isSpared && member.hasImage) {
      may(0.05, "is restored from its disk image", async () => {
        await this.kill(member);
        this.household.restoreFromImage(computer);
      });
    }
    return events;
  }

  private async setClock(computer: Computer, hours: number): Promise<void> {
    computer.clockError = hours * 3_600_000;
    if (computer.isOn) await computer.do("setClock", computer.clockError);
  }

  private damageBoard(): void {
    const { google, email } = this.household;
    google.remove(email, "sync_state.json");
    google.place(email, { name: "sync_state.json", text: "{ half a bo" });
  }

  private requestEvents({ computer, isAsleep }: Member): Event[] {
    if (isAsleep) return [];
    const { line, name } = computer;
    return [...line.held].map((held) => {
      const what = `   ${name}: ${held.label}`;
      if (held.answer) {
        const lies = this.steps - this.lastLie > STEPS_BETWEEN_LIES ? line.liesAbout(held) : [];
        if (lies.length > 0 && this.chance(0.05)) {
          const lie = lies[this.pick(lies.map(() => 1))] as Lie;
          const run = () => {
            this.lastLie = this.steps;
            line.deliverWrong(held, lie);
          };
          return { says: `${what}: answered with ${lie}`, weight: 12, run };
        }
        return this.chance(held.isWrite ? 0.02 : 0.01)
          ? { says: `${what}: the answer is lost`, weight: 12, run: () => line.cut(held) }
          : { says: `${what}: answered`, weight: 12, run: () => line.deliver(held) };
      }
      if (!line.hasPassed(held)) {
        return { says: `${what}: the slow line breaks`, weight: 0.1, run: () => line.cut(held) };
      }
      if (this.chance(0.015)) {
        return { says: `${what}: refused`, weight: 12, run: () => line.refuse(held) };
      }
      if (this.chance(0.015)) {
        return { says: `${what}: the line breaks`, weight: 12, run: () => line.cut(held) };
      }
      const weight = held.isLong ? 6 : 12;
      return { says: what, weight, run: () => line.letIn(held) };
    });
  }

  private userEvents(member: Member): Event[] {
    const { computer, isAsleep } = member;
    if (isAsleep) return [];
    return this.buttons(member)
      .filter((button) => (["sign out", "take over"].includes(button) ? this.chance(0.3) : true))
      .map((button) => ({
        says: `${computer.name}: ${button}`,
        weight: button === "type" ? 4 : 1,
        run: () => this.press(member, button),
      }));
  }

  private mishaps(member: Member): Event[] {
    const { computer, isAsleep, view } = member;
    const { name, line } = computer;
    const events: Event[] = [];
    const may = (probability: number, says: string, run: () => unknown) => {
      if (this.chance(probability)) events.push({ says: `${name} ${says}`, weight: 1, run });
    };
    if (isAsleep) {
      may(0.2, "wakes up", () => this.wakeUp(member));
      return events;
    }
    may(line.isOffline ? 0.2 : 0.02, line.isOffline ? "is online" : "is offline", () => {
      line.isOffline = !line.isOffline;
      if (line.isOffline) line.cutAll();
    });
    if (this.isWild) events.push(...this.wildMishaps(member));
    if (!view) return events;
    if (view.canWrite && !view.isBackingUp) {
      may(0.05, "forces a backup", () => computer.do("backUp", true));
    }
    if (view.canWrite) events.push(...this.documents.events(computer));
    may(0.03, "loses power", () => this.kill(member));
    if (member.synced && this.isLate && !this.isSomebodyLost) {
      may(0.3, "is stolen, after it said that all is synced", () => this.lose(member));
    }
    if (view.isSignedIn) {
      may(0.05, "falls asleep", () => {
        member.isAsleep = true;
      });
    }
    return events;
  }

  private async kill(member: Member): Promise<void> {
    const { computer } = member;
    const sent = [...computer.line.held].filter((held) => held.isWrite && !held.answer);
    this.strays.push(...sent.filter(() => this.chance(0.5)));
    await computer.kill();
    member.view = null;
  }

  /** Gone for good. What it had kept aside was never sent, and is lost with its disk. */
  private async lose(member: Member): Promise<void> {
    const { synced, view } = member;
    this.isSomebodyLost = true;
    for (const { texts } of view?.keptCopies ?? []) {
      for (const text of texts) if (!synced?.has(text)) this.typed.delete(text);
    }
    await this.kill(member);
    this.members = this.members.filter((other) => other !== member);
  }

  private async wakeUp(member: Member): Promise<void> {
    member.isAsleep = false;
    // No connection lives through a nap.
    member.computer.line.cutAll();
  }

  /** A small request isn't overtaken by a whole take-over on another computer. */
  private overdueRequest(): (() => unknown) | null {
    for (const { computer, isAsleep } of this.members) {
      if (isAsleep) continue;
      for (const held of [...computer.line.held]) {
        held.age++;
        if (held.age <= MOST_STEPS_ON_THE_LINE || held.isLong) continue;
        this.say(`   ${computer.name}: ${held.label} at last${held.answer ? ", answered" : ""}`);
        return () => (held.answer ? computer.line.deliver(held) : computer.line.letIn(held));
      }
    }
    return null;
  }

  private async pass(ms: number): Promise<void> {
    this.household.now += ms;
    await this.look();
  }

  /** A small request that gets no answer for so long has failed. */
  private async passLong(ms: number): Promise<void> {
    for (const { computer, isAsleep } of this.members) {
      if (isAsleep) continue;
      for (const held of [...computer.line.held]) {
        if (held.isLong && !held.answer) continue;
        if (!held.answer && this.chance(0.5)) await computer.line.letIn(held);
        computer.line.cut(held);
      }
    }
    await this.pass(ms);
  }

  // --- what the user sees and presses ------------------------------------------------------------

  private async look(): Promise<void> {
    for (const member of this.members) {
      if (member.isAsleep) continue;
      const view = await member.computer.rest(this.household.now);
      member.view = view;
      for (const text of view?.captured ?? []) this.typed.add(text);
      if (view?.isSignedIn) member.synced = view.backup === "synced" ? new Set(view.texts) : null;
      for (const { name } of member.view?.keptCopies ?? []) {
        if (member.view?.notices.includes(name)) this.mentioned.add(name);
        const id = `${member.computer.name} ${name}`;
        if (!this.copies.has(id) && !member.saidWhatIsLacking) this.fail(member, "UNANNOUNCED");
        this.copies.add(id);
      }
      this.noteTakeOver(member);
    }
  }

  private noteTakeOver(member: Member): void {
    const { view, synced } = member;
    for (const text of synced ?? []) this.everSynced.add(text);
    const lock = this.lock();
    const isOwn = lock?.state === "held" && lock.deviceId === view?.deviceId;
    if (!view?.canWrite || isOwn) member.unawareSince = null;
    else member.unawareSince ??= this.household.now;
  }

  private buttons({ computer, view }: Member): string[] {
    if (!view) return ["sign in"];
    if (view.isSigningOut) return [];
    if (!view.isSignedIn) return ["sign in"];
    if (view.isTimedOut) return ["time out"];
    const buttons = ["sign out"];
    const { syncLock, dataUpToDate } = view.gates;
    if (view.canWrite) buttons.push("type");
    else if (syncLock === "blocked" || syncLock === "released") buttons.push("try again");
    else if (syncLock === "held" && dataUpToDate === "signInRequired") buttons.push("finish");
    else if (syncLock === "held" && dataUpToDate === "failed") buttons.push("try again");
    if (view.isSignInLapsed) buttons.push("reconnect");
    const lock = this.lock();
    const isElsewhere = lock?.state === "held" && lock.deviceId !== view.deviceId;
    if (isElsewhere && !computer.line.isOffline) buttons.push("take over");
    return buttons;
  }

  /** Of two files made in the same instant every computer takes the one with the lower id. */
  private lock(): { state: string; deviceId: string } | null {
    const { google, email } = this.household;
    const [first] = google
      .files(email)
      .filter(({ name }) => name === "sync_lock.json")
      .sort((a, b) => a.createdTime.localeCompare(b.createdTime) || (a.id < b.id ? -1 : 1));
    if (!first) return null;
    return google.readJson(email, first.id) as { state: string; deviceId: string };
  }

  private async press(member: Member, button: string): Promise<void> {
    const { computer } = member;
    if (button === "sign in") {
      if (!computer.isOn) await computer.switchOn(this.household.now, this.seed);
      await computer.do("signIn");
    } else if (button === "sign out" || button === "time out") await computer.do("signOut");
    else if (button === "try again") await computer.do("tryAgain");
    else if (button === "take over") await computer.do("takeOver");
    else if (button === "reconnect") {
      await computer.do("reconnect", this.household.google.tokensFor(this.household.email));
    } else if (button === "finish") {
      member.saidWhatIsLacking = member.view?.saysWhatIsLacking === true;
      await computer.do("finish");
    } else if (button === "type") {
      const text = `Edit ${++this.edits}`;
      const kind = EDITS[this.edits % EDITS.length] as (typeof EDITS)[number];
      if (await computer.do(kind, text)) {
        this.typed.add(text);
        const unaware = this.household.now - (member.unawareSince ?? this.household.now);
        if (this.isEvening && unaware > MOST_UNAWARE_MS) this.fail(member, `TYPED ON ${text}`);
      }
      this.say(`   ${text}`);
    }
  }

  // --- afterwards --------------------------------------------------------------------------------

  private async settle(): Promise<void> {
    const order = this.chance(0.5) ? this.members : [...this.members].reverse();
    if (this.chance(0.5)) {
      const other = order[1] ?? (order[0] as Member);
      this.say(`${other.computer.name} loses power`);
      await this.kill(other);
    }
    for (const member of this.members) {
      member.computer.line.isOffline = false;
      member.computer.line.speed = Number.POSITIVE_INFINITY;
      if (member.isAsleep) await this.wakeUp(member);
    }
    if (this.isWild) this.household.google.setStorageLimit(this.household.email, 1e10);
    for (const stray of this.strays) await stray.send();
    await this.household.quiet();
    await this.checkWhoWaits();

    const presses = { finish: 0, "take over": 0 };
    for (let round = 0; round < 5; round++) {
      for (const member of order) {
        const before = { ...presses };
        if (!(await this.makeWritable(member, presses))) return this.fail(member, "STUCK");
        if (round >= 3 && presses.finish > before.finish) this.fail(member, "PINGPONG");
        // A lost computer may have taken the lock while nobody noticed.
        const firstQuietRound = this.isSomebodyLost ? 2 : 1;
        if (round >= firstQuietRound && presses["take over"] > before["take over"]) {
          this.fail(member, "LOCKED OUT");
        }
        await this.household.quiet();
        await member.computer.do("signOut");
        await this.household.quiet();
      }
    }
    await this.checkEdits();
  }

  /** Who is still signed in has a way on, and sends by itself what is unsent. */
  private async checkWhoWaits(): Promise<void> {
    await this.household.wait(310_000);
    await this.household.quiet();
    await this.look();
    for (const member of this.members) {
      const { view } = member;
      if (!view?.isSignedIn || view.isSigningOut || view.isTimedOut) continue;
      const buttons = this.buttons(member);
      const hasWayOn = buttons.some((button) => button !== "sign out");
      if (!hasWayOn) this.fail(member, "TRAP");
      const canSend = view.canWrite && !view.isSignInLapsed;
      if (canSend && view.hasUnsentEdits) this.fail(member, "IDLE UNSENT");
    }
  }

  private async makeWritable(
    member: Member,
    presses: { finish: number; "take over": number },
  ): Promise<boolean> {
    for (let press = 0; press < 14; press++) {
      await this.household.quiet();
      await this.look();
      if (member.view?.canWrite && !member.view.isTimedOut) return true;
      const buttons = this.buttons(member);
      let button = WAYS_ON.find((way) => buttons.includes(way));
      if (!button) return false;
      if (button === "take over" && !(await this.canTakeOver(member))) {
        // The list of devices may need a Google sign-in that has lapsed; trying again says so.
        if (!this.isWild || !buttons.includes("try again")) return false;
        button = "try again";
      }
      this.say(`${member.computer.name}: ${button}`);
      if (button === "finish" || button === "take over") presses[button]++;
      await this.press(member, button);
    }
    return false;
  }

  /** The devices screen has to come up before anybody can press anything on it. */
  private async canTakeOver({ computer }: Member): Promise<boolean> {
    const status = await computer.during(computer.do("devices"), this.household.now);
    return status.ok && status.lock.state === "heldByOther";
  }

  private async checkEdits(): Promise<void> {
    const kept = new Set<string>();
    const texts: Set<string>[] = [];
    for (const member of this.members) {
      if (!member.computer.isOn) await member.computer.switchOn(this.household.now, this.seed);
      await member.computer.do("signIn");
      await this.household.quiet();
      await this.look();
      texts.push(new Set(member.view?.texts));
      await this.documents.open(member.computer, this.household);
      for (const copy of member.view?.keptCopies ?? []) {
        if (this.mentioned.has(copy.name)) for (const text of copy.texts) kept.add(text);
      }
      await member.computer.do("signOut");
      await this.household.quiet();
    }
    this.faults.push(...this.documents.findFaults());
    for (const text of this.typed) {
      if (texts.every((each) => each.has(text))) continue;
      const mayBeMissing = !this.isEvening || !this.everSynced.has(text);
      if (kept.has(text) && mayBeMissing) continue;
      const where = texts.some((each) => each.has(text)) ? "on one computer only" : "nowhere";
      this.faults.push(`LOST ${text} (${where})`);
    }
  }

  private fail({ computer, view }: Member, what: string): void {
    this.faults.push(`${what} ${computer.name} ${JSON.stringify(view?.gates)}`);
  }

  private say(what: string): void {
    this.log.push(what);
  }
}

/** One after the other. */
const EDITS = ["type", "keepMember", "capture", "importFolio", "keepBelongings"] as const;

const WAYS_ON = [
  "reconnect",
  "finish",
  "take over",
  "try again",
  "sign in",
  "time out",
  "sign out",
];
