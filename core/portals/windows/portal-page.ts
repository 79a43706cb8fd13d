/** The page in a portal's window. Scripts run only while it is the portal's own. */
import { within } from "../../app/waiting";
import { type PortalFrame, type PortalWindow, platform } from "../../platform/platform";
import { setting } from "../../platform/settings";

/** A function that knows nothing but its arguments, because the browser gets only its text. */
// biome-ignore lint/suspicious/noExplicitAny: each script has its own arguments
type PageScript<Args extends any[], Answer> = (...args: Args) => Answer;

interface WaitOptions {
  timeoutMs: number;
  pollIntervalMs: number;
}

export class PortalPage {
  constructor(
    private readonly window: PortalWindow,
    private readonly origin: string,
  ) {}

  get url(): string {
    return this.window.url();
  }

  get isGone(): boolean {
    return this.window.isDestroyed();
  }

  isPortal(address: string): boolean {
    return URL.canParse(address) && new URL(address).origin === this.origin;
  }

  frames(): PortalFrame[] {
    return this.window.frames().filter(({ url }) => this.isPortal(url));
  }

  load(path: string): Promise<void> {
    return this.window.load(this.origin + path);
  }

  /** Runs beside the page, which can't see it. */
  run<Args extends unknown[], Answer>(
    script: PageScript<Args, Answer>,
    ...args: Args
  ): Promise<Answer> {
    return this.window.run(this.guarded(script, args));
  }

  runInFrame<Args extends unknown[], Answer>(
    { id }: PortalFrame,
    script: PageScript<Args, Answer>,
    ...args: Args
  ): Promise<Answer> {
    return this.window.run(this.guarded(script, args), id);
  }

  /** For what only the page's own scripts can reach. */
  runInPage<Args extends unknown[], Answer>(
    script: PageScript<Args, Answer>,
    ...args: Args
  ): Promise<Answer> {
    return this.window.runInPage(this.guarded(script, args));
  }

  /** Page and check are one step, so nothing can come between them. */
  private guarded(script: unknown, args: unknown[]): string {
    const values = args.map((value) => JSON.stringify(value)).join(", ");
    return `(() => {
      if (location.origin !== ${JSON.stringify(this.origin)}) throw new Error("Not the portal's page");
      return (${script})(${values});
    })()`;
  }

  // --- waiting -----------------------------------------------------------------------------------

  /** Answers what was found, or null when the time is up or the window closed. A failed look is none. */
  async waitUntil<Answer>(
    look: () => Promise<Answer>,
    { timeoutMs, pollIntervalMs }: WaitOptions,
  ): Promise<Answer | null> {
    const { clock } = platform();
    const end = clock.now() + patiently(timeoutMs);
    while (!this.isGone && clock.now() < end) {
      const found = await within(
        end - clock.now(),
        look().catch(() => null),
      );
      if (found?.answer) return found.answer;
      await clock.sleep(pollIntervalMs);
    }
    return null;
  }

  async waitForSelector(selector: string, options: WaitOptions): Promise<boolean> {
    return (await this.waitUntil(() => this.run(hasElement, selector), options)) ?? false;
  }

  has(selector: string): Promise<boolean> {
    return this.run(hasElement, selector);
  }
}

/** Tests on a busy machine let the portals take longer. */
export function patiently(ms: number): number {
  const { isPackaged } = platform().application;
  return ms * (isPackaged ? 1 : Number(setting("ZELVANTI_PORTAL_PATIENCE") ?? 1));
}

const hasElement = (selector: string) => document.querySelector(selector) !== null;
