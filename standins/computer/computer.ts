/**
 * Starts a computer of the household in a process of its own and drives it. Switching it off is a
 * real kill; its data folder stays.
 */
import { type ChildProcess, fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { withoutDebugger } from "../../core/platform/debugger";
import type { GoogleDouble } from "../google/google-double";
import { Line } from "./line";
import type { Beginning, ComputerCommands, View } from "./program";

const PROGRAM =
  process.env.COMPUTER_PROGRAM ??
  fileURLToPath(new URL("../../dist/standins/computer.js", import.meta.url));

type Answer = { id: number; value?: unknown; error?: string; crash?: string };

export type ComputerSetup = Pick<
  Beginning,
  "folder" | "name" | "keys" | "salt" | "email" | "system"
>;

export class Computer {
  readonly line: Line;
  private process: ChildProcess | null = null;
  /** Starting a program takes a while; one is always kept ready. */
  private spare: ChildProcess = startProgram();
  private readonly waiting = new Map<number, (answer: Answer) => void>();
  private lastId = 0;
  private starts = 0;
  /** Errors that nothing in the core caught. */
  readonly crashes: string[] = [];
  /** How many milliseconds its clock is ahead of the true time. */
  clockError = 0;

  constructor(
    private readonly google: GoogleDouble,
    readonly setup: ComputerSetup,
  ) {
    this.line = new Line(google, setup.email);
  }

  get name(): string {
    return this.setup.name;
  }

  get isOn(): boolean {
    return this.process !== null;
  }

  async switchOn(now: number, seed = 1): Promise<void> {
    if (!this.line.url) await this.line.connect();
    const started = this.spare;
    this.process = started;
    this.line.startCounting();
    this.spare = startProgram();
    started.on("message", (answer: Answer) => {
      if (answer.crash) this.crashes.push(answer.crash);
      this.waiting.get(answer.id)?.(answer);
      this.waiting.delete(answer.id);
    });
    const { email } = this.setup;
    await this.do("begin", {
      ...this.setup,
      now,
      seed: seed * 1000 + ++this.starts,
      settings: { ...this.google.settings(), ZELVANTI_GOOGLE_URL: this.line.url },
      tokens: this.google.tokensFor(email),
      clockError: this.clockError,
    });
  }

  /** As when the power goes: nothing of the program runs on. */
  async kill(): Promise<void> {
    const killed = this.process;
    if (!killed) return;
    this.process = null;
    this.waiting.clear();
    await end(killed);
    this.line.cutAll();
  }

  async close(): Promise<void> {
    await this.kill();
    await end(this.spare);
    await this.line.close();
  }

  do<Name extends keyof ComputerCommands>(
    command: Name,
    ...args: Parameters<ComputerCommands[Name]>
  ): Promise<Awaited<ReturnType<ComputerCommands[Name]>>> {
    const { process } = this;
    if (!process) throw new Error(`${this.name} is switched off`);
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, ({ value, error }) => {
        if (error) reject(new Error(`${this.name}, ${command}: ${error}`));
        else resolve(value as Awaited<ReturnType<ComputerCommands[Name]>>);
      });
      process.send({ id, command, args });
    });
  }

  /** Waits for a command that needs Google itself, and lets its requests through meanwhile. */
  async during<Answer>(work: Promise<Answer>, now: number): Promise<Answer> {
    let isDone = false;
    const end = () => {
      isDone = true;
    };
    work.then(end, end);
    while (!isDone) await this.rest(now);
    return work;
  }

  /**
   * Tells the time and waits until the computer can do no more without a request being answered or
   * more time passing. Answers what it shows then; null when it is off.
   */
  async rest(now: number): Promise<View | null> {
    const { line } = this;
    line.now = now;
    while (this.isOn) {
      const held = line.held.map(({ order }) => order);
      const { lastArrived } = line;
      const { lastRequest, view } = await this.do("rest", now, { held, lastArrived });
      await line.allArrived(lastRequest);
      const next = line.nextToPass;
      if (!next && view) return view;
      if (!next) continue;
      if (!next.answer) await line.letIn(next);
      line.deliver(next);
    }
    return null;
  }
}

function startProgram(): ChildProcess {
  return fork(PROGRAM, {
    env: { ...process.env, SQLITE_USE_URI: "1", TZ: "Asia/Kolkata" },
    stdio: ["ignore", "ignore", "inherit", "ipc"],
    serialization: "advanced",
    execArgv: withoutDebugger(...process.execArgv),
  });
}

function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return Promise.resolve();
  return new Promise((resolve) => {
    child.once("exit", () => resolve());
    child.kill("SIGKILL");
  });
}
