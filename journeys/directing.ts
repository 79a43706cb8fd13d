/** The test's end of the channel to the core that it started; `core/directions.ts` is the other. */
import type { ChildProcess } from "node:child_process";
import type { Directions } from "../core/directions";

export type Direct = <Name extends keyof Directions>(
  name: Name,
  ...args: Parameters<Directions[Name]>
) => Promise<Awaited<ReturnType<Directions[Name]>>>;

interface Answer {
  id: number;
  value?: unknown;
  error?: string;
}

export function directing(core: ChildProcess): Direct {
  const waiting = new Map<number, (answer: Answer) => void>();
  let lastId = 0;
  // What is sent before the core listens would be lost; its first word says that it does.
  const isListening = new Promise((resolve) => core.once("message", resolve));
  core.on("message", (answer: Answer) => waiting.get(answer.id)?.(answer));
  core.on("exit", () => {
    for (const [id, answer] of waiting) answer({ id, error: "the application has ended" });
  });
  return (name, ...args) =>
    new Promise((resolve, reject) => {
      if (!core.connected) return reject(new Error(`${name}: the application has ended`));
      const id = ++lastId;
      waiting.set(id, ({ value, error }) => {
        waiting.delete(id);
        if (error === undefined) resolve(value as never);
        else reject(new Error(`${name}: ${error}`));
      });
      // One that ends in this moment is told of by its exit.
      void isListening.then(() => core.send({ id, name, args }, () => {}));
    });
}
