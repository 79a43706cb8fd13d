/**
 * An ordinary day of one computer with one mishap in it: at its first request to Google, or its
 * second, and so on, so that no moment is left out. Afterwards both computers are used as anyone
 * would, and then nothing that was typed may be gone without a word, nor a computer read-only.
 */
import type { Computer } from "./computer";
import type { Household } from "./household";
import { type HeldRequest, type Lie, SLOW_LINE } from "./line";
import type { View } from "./program";

const TWO_HOURS = 7_200_000;
const A_DAY = 86_400_000;
const MOST_PRESSES = 12;

/**
 * Runs inside Day.answer, when the chosen request has had its time on the line but hasn't been let
 * in yet. It may cut, answer or slow that request: answer looks at it afresh afterwards.
 */
type Mishap = (day: Day, request: HeldRequest) => unknown;

/** A edits and signs out; B comes in between. */
const WHILE_EDITING: Record<string, Mishap> = {
  "the Google sign-in is taken back": ({ google, email }) => google.revokeAccess(email),
  "the storage is full": ({ google, email }) => google.setStorageLimit(email, 1000),
  "the application data is deleted": ({ google, email }) => google.remove(email),
  "the application data is deleted, B takes over": (day) => {
    day.google.remove(day.email);
    return day.otherTakesOver();
  },
  "the lock is deleted, B takes over": (day) => {
    day.google.remove(day.email, "sync_lock.json");
    return day.otherTakesOver();
  },
  "a day's sleep": (day, request) => {
    // The clock is moved directly and not through wait, so no computer gets to do anything during
    // that day.
    day.household.now += A_DAY;
    day.editor.line.cut(request);
  },
  "a nap, B takes over": async (day, request) => {
    await day.otherTakesOver();
    day.editor.line.cut(request);
  },
  "a slow line, B takes over": (day) => day.otherTakesOver(),
  "the line becomes slow": ({ editor }) => {
    // This holds for the waiting request too: its time counts from sentAt, so 50,000 bytes now
    // need five seconds from then, and it stays held until they are over.
    editor.line.speed = SLOW_LINE;
  },
  "the line becomes slow, out and in again": async ({ editor, household }) => {
    editor.line.speed = SLOW_LINE;
    await editor.do("signOut");
    // Day.pass is waiting for this mishap, so requests held on A's line get no answer here; only
    // time goes by until the sign-out ends.
    do await household.wait(1_000);
    while ((await editor.do("look")).isSigningOut);
    await editor.do("signIn");
  },
  "a slow answer, B takes over": async (day, request) => {
    // Takes effect at Google before B comes; its answer is delivered only after B is done.
    await day.editor.line.letIn(request);
    await day.otherTakesOver();
  },
  "the clock is put back, B takes over": async (day) => {
    await day.editor.do("setClock", -TWO_HOURS);
    await day.otherTakesOver();
  },
  "a power cut, B takes over": async (day) => {
    await day.editor.kill();
    await day.otherTakesOver();
  },
  "a power cut, B takes over, the request arrives late": async (day, request) => {
    await day.editor.kill();
    await day.otherTakesOver();
    // The kill has cut the connection, but send keeps the method, headers and body, so the request
    // can still take effect, now after B's work.
    await request.send();
  },
  "a slow line, B takes over and is lost": async (day) => {
    await day.otherTakesOver();
    await day.loseOther();
  },
  "a power cut, B takes over and is lost, the request arrives late": async (day, request) => {
    await day.editor.kill();
    await day.otherTakesOver();
    await day.loseOther();
    await request.send();
  },
  "out and in again before an answer comes": async ({ editor, household }) => {
    await editor.do("signOut");
    do await household.wait(1_000);
    while ((await editor.do("look")).isSigningOut);
    await editor.do("signIn");
  },
};

/** B takes over from A, which is still being typed on. */
const WHILE_TAKING_OVER: Record<string, Mishap> = {
  "A types": (day) => day.type(day.other, "at that very moment"),
  "A types and backs up": async (day) => {
    await day.type(day.other, "at that very moment");
    await day.quietFor(day.other);
  },
  "A types, backs up and is lost": async (day) => {
    await day.type(day.other, "at that very moment");
    await day.quietFor(day.other);
    const view = await day.other.do("look");
    // Edits that A itself still reports as unsent are lost with it, so they don't count as a
    // fault. This has to be asked before the loss, as a computer that is off takes no commands.
    if (view.hasUnsentEdits) day.forget("at that very moment");
    await day.loseOther();
  },
  "A types and signs out": async (day) => {
    await day.type(day.other, "at that very moment");
    await day.other.do("signOut");
    await day.quietFor(day.other);
  },
  "A takes it back": async (day) => {
    await day.other.do("takeOver");
    await day.quietFor(day.other);
    await day.type(day.other, "after taking it back");
  },
  "A types and loses power": async (day) => {
    await day.type(day.other, "at that very moment");
    await day.other.kill();
  },
  "A types and backs up, B loses power": async (day) => {
    await day.type(day.other, "at that very moment");
    await day.quietFor(day.other);
    await day.editor.kill();
  },
};

/** B has edited too, said "synced" and never comes back. Now Drive answers A with something wrong. */
const AFTER_A_LOSS: Record<string, Lie> = {
  "B is lost, half a file arrives": "half of it",
  "B is lost, a file is not found": "not found",
  "B is lost, a list is empty": "an empty list",
  "B is lost, a list is old": "an old list",
};

export const MISHAPS = [
  ...Object.keys(WHILE_EDITING),
  ...Object.keys(WHILE_TAKING_OVER),
  ...Object.keys(AFTER_A_LOSS),
];

export interface DayOutcome {
  /** False when the day had fewer requests than that. */
  cameToIt: boolean;
  log: string[];
  /**
   * Entries begin with STUCK for a computer that couldn't be made writable, or LOST for a missing
   * text. Also empty when cameToIt is false, since nothing is examined then.
   */
  faults: string[];
}

/**
 * The table that holds the mishap decides the roles: A is the editor while editing and after a
 * loss, B while taking over. atRequest counts from 1, so a caller can raise it until cameToIt is
 * false.
 */
export async function liveThrough(
  household: Household,
  mishap: string,
  atRequest: number,
): Promise<DayOutcome> {
  await household.startAnew();
  const { a, b } = household;
  const whileEditing = WHILE_EDITING[mishap];
  if (whileEditing) return new Day(household, a, b, whileEditing, atRequest).live();
  const lie = AFTER_A_LOSS[mishap];
  if (lie) {
    const wrongAnswer = (day: Day, request: HeldRequest) => day.answerWrong(request, lie);
    const day = new Day(household, a, b, wrongAnswer, atRequest);
    await day.letBothEdit();
    await day.loseOther();
    return day.live();
  }
  const whileTakingOver = WHILE_TAKING_OVER[mishap];
  if (!whileTakingOver) throw new Error(`There is no mishap "${mishap}"`);
  const day = new Day(household, b, a, whileTakingOver, atRequest);
  await day.makeWritable(a, () => household.quiet());
  await day.type(a, "before the take-over");
  return day.live();
}

class Day {
  private readonly typed = new Set(["first"]);
  private readonly log: string[] = [];
  /**
   * Counts the editor's requests that pass hands to answer; trivial ones go through in
   * Computer.rest and don't count.
   */
  private requests = 0;
  private isOtherLost = false;

  constructor(
    readonly household: Household,
    /** Whose requests are counted. */
    readonly editor: Computer,
    readonly other: Computer,
    private readonly mishap: Mishap,
    private readonly atRequest: number,
  ) {}

  get google() {
    return this.household.google;
  }

  get email() {
    return this.household.email;
  }

  async live(): Promise<DayOutcome> {
    const { editor } = this;
    this.other.line.isOpen = true;
    // With its line closed, the editor's requests wait for pass, which counts them; the other's go
    // through by themselves as time passes.
    editor.line.isOpen = false;
    if (!editor.isOn) await editor.switchOn(this.household.now);
    for (let presses = 0; presses < 5 && editor.isOn; presses++) {
      const view = await editor.do("look");
      if (view.canWrite) break;
      await this.press(editor, nextButton(view));
      await this.pass(8);
    }
    if ((await this.look())?.isSignedIn) await this.type(editor, "one");
    await this.pass(9);
    if ((await this.look())?.isSignedIn) await this.type(editor, "two");
    await this.pass(4);
    if ((await this.look())?.isSignedIn) await editor.do("signOut");
    await this.pass(25);
    const cameToIt = this.requests >= this.atRequest;
    return { cameToIt, log: this.log, faults: cameToIt ? await this.findFaults() : [] };
  }

  async type(computer: Computer, text: string): Promise<void> {
    // A refused edit was never taken in, so it isn't expected back at the end.
    if (!(await computer.do("type", text))) return;
    this.typed.add(text);
    this.log.push(`${computer.name} types "${text}"`);
  }

  async otherTakesOver(): Promise<void> {
    const { other } = this;
    await this.makeWritable(other, () => this.quietFor(other));
    for (const text of ["instead", "and more"]) {
      await this.type(other, text);
      await this.quietFor(other);
    }
    await other.do("signOut");
    await this.quietFor(other);
  }

  /** Both reach the same data version with different edits; only those of the other one are sent. */
  async letBothEdit(): Promise<void> {
    const { editor, other } = this;
    await this.makeWritable(editor, () => this.quietFor(editor));
    editor.line.isOffline = true;
    await this.type(editor, "never sent");
    // Killed while still offline: back on the line it could send the edit, which is meant to exist
    // in its own folder alone.
    await editor.kill();
    editor.line.isOffline = false;
    await this.makeWritable(other, () => this.quietFor(other));
    await this.type(other, "synced");
    await this.quietFor(other);
  }

  async answerWrong(request: HeldRequest, lie: Lie): Promise<void> {
    const { line } = this.editor;
    // An answer that can't be wrong in this way is left alone, and answer then delivers it as
    // usual.
    if (!line.liesAbout(request).includes(lie)) return;
    await line.letIn(request);
    line.deliverWrong(request, lie);
  }

  forget(text: string): void {
    this.typed.delete(text);
  }

  /** Stolen, after it said that everything is in Google Drive. */
  async loseOther(): Promise<void> {
    await this.other.kill();
    this.isOtherLost = true;
  }

  /** The other computer's requests stay where they are. */
  async quietFor(computer: Computer): Promise<void> {
    computer.line.isOpen = true;
    // Makes 24 seconds of story time for all computers, though only this one's line is opened
    // here.
    for (let round = 0; round < 4; round++) await this.household.wait(6_000);
  }

  /** Presses what the screen offers. */
  async makeWritable(computer: Computer, quiet: () => Promise<void>): Promise<View> {
    if (!computer.isOn) await computer.switchOn(this.household.now);
    for (let presses = 0; ; presses++) {
      await quiet();
      const view = await computer.do("look");
      // Gives up after 12 presses even if the computer still can't write, so a caller who depends
      // on it must check canWrite. Being writable isn't enough when timed out: then nextButton
      // offers signOut first.
      if ((view.canWrite && !view.isTimedOut) || presses === MOST_PRESSES) return view;
      await this.press(computer, nextButton(view));
    }
  }

  private async press(computer: Computer, button: Button | null): Promise<void> {
    this.log.push(`${computer.name}: ${button ?? "waits"}`);
    if (button === "reconnect") await computer.do(button, this.google.tokensFor(this.email));
    else if (button) await computer.do(button);
  }

  private async look(): Promise<View | null> {
    return this.editor.isOn ? this.editor.do("look") : null;
  }

  private async pass(seconds: number): Promise<void> {
    const { line } = this.editor;
    for (let second = 0; second < seconds; second++) {
      await this.household.wait(1_000);
      // Goes through a copy, since delivering takes requests out of held. The check below is
      // needed because a mishap at one request can cut or settle others of the same second.
      for (const request of [...line.held]) {
        const isThere = line.held.includes(request) && line.hasPassed(request);
        if (isThere) await this.answer(request);
      }
    }
  }

  private async answer(request: HeldRequest): Promise<void> {
    const { line } = this.editor;
    if (++this.requests === this.atRequest) {
      this.log.push(`--- at "${request.label}"`);
      await this.mishap(this, request);
    }
    // After a mishap the request may have been cut, delivered or slowed down. If it is still held,
    // a later second of pass comes back to it.
    if (!line.held.includes(request) || !line.hasPassed(request)) return;
    if (!request.answer) await line.letIn(request);
    line.deliver(request);
  }

  private async findFaults(): Promise<string[]> {
    this.log.push("--- all trouble stops");
    this.editor.line.speed = Number.POSITIVE_INFINITY;
    this.google.setStorageLimit(this.email, 1e10);
    const faults: string[] = [];
    const kept = new Set<string>();
    let texts: string[][] = [];
    // The computers take turns: what B types in the first round comes after A's turn, so A can
    // show it in the second at the earliest. Texts are collected anew in each round, so the third
    // decides what a computer shows, while STUCK entries and kept copies add up over all three.
    for (const round of ["first", "second", "third"]) {
      texts = [];
      for (const computer of this.isOtherLost ? [this.editor] : this.household.computers) {
        const view = await this.makeWritable(computer, () => this.household.quiet());
        if (!view.canWrite) faults.push(`STUCK ${computer.name} ${JSON.stringify(view.gates)}`);
        if (round === "first") await this.type(computer, `afterwards on ${computer.name}`);
        texts.push((await computer.do("look")).texts);
        for (const copy of view.keptCopies) {
          // A copy set aside counts only if a notice names it; otherwise the text would have
          // vanished without a word.
          if (view.notices.includes(copy.name)) for (const text of copy.texts) kept.add(text);
        }
        await computer.do("signOut");
        await this.household.quiet();
      }
    }
    for (const text of this.typed) {
      // A text must be in such a kept copy or on every remaining computer. If "one" is on A but
      // not on B, and in no noticed copy, the result is "LOST one".
      if (!kept.has(text) && !texts.every((each) => each.includes(text))) {
        faults.push(`LOST ${text}`);
      }
    }
    return faults;
  }
}

type Button = "signIn" | "signOut" | "finish" | "reconnect" | "takeOver" | "tryAgain";

/** What the screen offers to whoever wants to type. */
function nextButton(view: View): Button | null {
  // The first match wins, so the order is part of the rule: signed in and not timed out, with
  // syncLock held, dataUpToDate at signInRequired and a holder, the answer is finish and not
  // takeOver. Null means that there is nothing to press but to wait.
  const { isSigningOut, isSignedIn, isTimedOut, isSignInLapsed, gates, holder } = view;
  if (isSigningOut) return null;
  if (!isSignedIn) return "signIn";
  if (isTimedOut) return "signOut";
  if (gates.syncLock === "held" && gates.dataUpToDate === "signInRequired") return "finish";
  if (isSignInLapsed) return "reconnect";
  return holder ? "takeOver" : "tryAgain";
}
