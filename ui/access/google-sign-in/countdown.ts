/** Counts down the time that a sign-in in the browser has. It shows the time and ends nothing by itself. */
import { useEffect, useState } from "react";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";

const DEFAULT_SECONDS = 120;

export interface CountdownState {
  /** Null before the first start and after a stop; 0 once the time is up. */
  remainingSeconds: number | null;
  isActive: boolean;
}

const IDLE: CountdownState = { remainingSeconds: null, isActive: false };

export class Countdown {
  private state = IDLE;
  private timeoutSeconds: number | undefined;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly onChange: (state: CountdownState) => void) {}

  /** One that runs already goes on as it is. */
  async start(): Promise<void> {
    if (this.state.isActive) return;
    this.timeoutSeconds ??= await fetchTimeout();
    this.show({ remainingSeconds: this.timeoutSeconds, isActive: true });
    this.timer = setInterval(() => this.tick(), 1000);
  }

  stop(): void {
    clearInterval(this.timer);
    this.show(IDLE);
  }

  private tick(): void {
    const remainingSeconds = (this.state.remainingSeconds ?? 0) - 1;
    if (remainingSeconds > 0) return this.show({ remainingSeconds, isActive: true });
    clearInterval(this.timer);
    this.show({ remainingSeconds: 0, isActive: false });
  }

  private show(state: CountdownState): void {
    this.state = state;
    this.onChange(state);
  }
}

async function fetchTimeout(): Promise<number> {
  try {
    const answer = await desktopBridge()?.api.email?.getOAuthTimeout?.();
    return answer?.timeoutSeconds ?? DEFAULT_SECONDS;
  } catch (error) {
    logger.error("Failed to fetch OAuth timeout:", error);
    return DEFAULT_SECONDS;
  }
}

/** A countdown that lives as long as its screen. */
export function useOAuthTimeout() {
  const [state, setState] = useState(IDLE);
  const [countdown] = useState(() => new Countdown(setState));
  useEffect(() => () => countdown.stop(), [countdown]);
  return {
    ...state,
    isTimeUp: state.remainingSeconds === 0 && !state.isActive,
    start: () => countdown.start(),
    stop: () => countdown.stop(),
  };
}
