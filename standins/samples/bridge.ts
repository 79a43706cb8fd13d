/**
 * Takes the place of the application around the page of samples: the reader of the page, or a test,
 * decides how each request ends, and sees what was sent.
 */

import { BRIDGE_NAME } from "../../common/bridge/desktop-bridge";
import { WRITE_BLOCKED } from "../../common/bridge/write-blocked";

export const OUTCOMES = ["succeed", "fail", "are refused", "stay open"] as const;
export type Outcome = (typeof OUTCOMES)[number];

interface Samples {
  outcome: Outcome;
  /** What was sent, the oldest first. */
  sent: { operation: string; args: unknown[] }[];
  /** Lets every request end that stays open; those that follow as `outcome` says. */
  answer(): void;
}

const open: (() => void)[] = [];

export const samples: Samples = Object.assign(globalThis, {
  samples: {
    outcome: "succeed",
    sent: [],
    answer: () => {
      for (const go of open.splice(0)) go();
    },
  } as Samples,
}).samples;

type Answers = Record<string, (...args: never[]) => unknown>;

const answers: Answers = {};

/** What a sample's operations answer when requests succeed. */
export function answering(operations: Answers): void {
  Object.assign(answers, operations);
}

/** One request as the page makes it; `changes` can be refused. */
export async function request(operation: string, args: unknown[], changes = true) {
  samples.sent.push({ operation, args });
  if (samples.outcome === "stay open") await new Promise<void>((go) => open.push(go));
  if (samples.outcome === "are refused" && changes) return WRITE_BLOCKED;
  if (samples.outcome === "fail") throw new Error("The vault is locked");
  return answers[operation]?.(...(args as never[]));
}

function group(path: string): unknown {
  return new Proxy(() => {}, {
    get: (_target, name) => group(path ? `${path}.${String(name)}` : String(name)),
    apply: (_target, _self, args) => {
      if (/^analytics\./.test(path)) return samples.sent.push({ operation: path, args });
      return request(path, args, !/\.(get|list)/.test(path));
    },
  });
}

Object.assign(globalThis, {
  [BRIDGE_NAME]: {
    platform: "win32",
    isDevelopment: true,
    isPackaged: false,
    isFrameless: false,
    iconServices: [],
    api: group(""),
    events: new Proxy({}, { get: () => new Proxy({}, { get: () => () => () => {} }) }),
  },
});
