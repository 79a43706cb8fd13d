/** Sets the page's clock, so that pages and core agree on the day that a test has chosen. */
export function setClockAhead(ms: number): void {
  if (ms === 0) return;
  const TrueDate = Date;
  const now = () => TrueDate.now() + ms;
  globalThis.Date = new Proxy(TrueDate, {
    get: (target, name) => (name === "now" ? now : Reflect.get(target, name)),
    construct: (target, args, newTarget) =>
      Reflect.construct(target, args.length > 0 ? args : [now()], newTarget),
    apply: () => new TrueDate(now()).toString(),
  });
  TrueDate.prototype.constructor = Date;
}
