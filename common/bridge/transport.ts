/**
 * What the shell gives the bridge script inside the main window: the raw way to the core. The bridge
 * is built on it; pages never see it.
 */
export interface PageTransport {
  /** The system's name, "darwin" or "win32". */
  readonly platform: string;
  readonly startArguments: readonly string[];
  /** One request, one answer; rejects with exactly the core's message. */
  request(channel: string, args: readonly unknown[]): Promise<unknown>;
  /** One way; never fails. */
  send(channel: string, args: readonly unknown[]): void;
  /** Hears the core's pushes on a channel; the answer ends exactly this subscription. */
  listen(channel: string, listener: (...args: unknown[]) => void): () => void;
  /** The local path of a file that the user picked or dropped; empty for one that a page made. */
  pathOf(file: File): Promise<string>;
}

/** The name under which the shell leaves the transport for the bridge script, which takes it away. */
export const TRANSPORT_NAME = "__zelvantiTransport";
