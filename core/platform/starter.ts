/**
 * A test keeps a channel to the application that it starts. Only the two processes have it, so
 * directions can come from nobody else. Without its test the application has no reason to run on.
 */
interface Direction {
  id: number;
  name: string;
  args: unknown[];
}

export function followStarter(follow: (name: string, args: unknown[]) => unknown): void {
  if (!process.connected) return;
  // Whoever asked may be gone by now.
  const say = (message: object) => process.send?.(message, undefined, {}, () => {});
  process.on("disconnect", () => process.exit(1));
  process.on("message", async ({ id, name, args }: Direction) => {
    const answer = (outcome: object) => say({ id, ...outcome });
    try {
      answer({ value: await follow(name, args) });
    } catch (error) {
      answer({ error: error instanceof Error ? error.message : String(error) });
    }
  });
  say({ isListening: true });
}
