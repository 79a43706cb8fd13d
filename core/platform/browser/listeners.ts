/**
 * Who hears of the events of a window, or of the application. One that fails is reported like any
 * failure that nobody handles; it must not end the application from inside the browser's own messages.
 */
type Listener = (...details: never[]) => unknown;

export class Listeners {
  private readonly listeners = new Map<string, Set<Listener>>();

  readonly on = (event: string, listener: Listener): void => {
    this.listeners.set(event, (this.listeners.get(event) ?? new Set()).add(listener));
  };

  emit(event: string, ...details: unknown[]): void {
    for (const listener of this.listeners.get(event) ?? [])
      void (async () => listener(...(details as never[])))();
  }
}
