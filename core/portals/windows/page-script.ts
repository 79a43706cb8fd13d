/**
 * Runs beside every page of a portal's window, before the page's own scripts. It tells the core what was
 * typed at the login, and that somebody is there.
 */
import type { CredentialSelectors, PortalCredentials } from "../providers/provider";

/** How the hook in CDSL's page hands an answer to the script beside it. */
export const HOLDINGS_EVENT = "zelvanti-holdings";

/** What it tells. */
export type PageMessage = "loaded" | "input" | "credentials" | "holdings";

export function pageScriptFor(selectors: CredentialSelectors): string {
  return `(${watchPage})(${JSON.stringify(selectors)}, ${JSON.stringify(HOLDINGS_EVENT)});`;
}

declare const portal: { send(message: PageMessage, ...args: unknown[]): void };

/** The browser gets only its text, so it holds everything that it needs. */
function watchPage(selectors: CredentialSelectors, holdingsEvent: string): void {
  // Nobody listens to frames.
  if (window !== top) return;
  const { triggerSelector, fields, passwordFields = {}, panLogin } = selectors;
  const typed: PortalCredentials = {};
  const loginFields = Object.values(fields).concat(panLogin?.fieldSelector ?? []);
  const listen = <Name extends keyof WindowEventMap>(
    name: Name,
    hear: (event: WindowEventMap[Name]) => void,
  ) => addEventListener(name, hear, { capture: true, passive: true });
  const valueIn = (selector: string) =>
    document.querySelector<HTMLInputElement>(selector)?.value.trim() ?? "";

  // Some portals put something else into these fields when the form goes out. Where that stays, only what
  // somebody types behind it is theirs.
  const leftInField: Record<string, { value: string; typed: string }> = {};
  const wasSent = new Set<string>();
  const trackedField = ({ isTrusted, target }: Event) =>
    isTrusted && target instanceof HTMLInputElement
      ? Object.keys(passwordFields).find((name) => target.matches(passwordFields[name] as string))
      : undefined;
  listen("beforeinput", (event) => {
    const name = trackedField(event);
    if (!name) return;
    const { value, selectionStart } = event.target as HTMLInputElement;
    const known = typed[name] ?? "";
    if (wasSent.delete(name) && value !== known) leftInField[name] = { value, typed: known };
    const left = leftInField[name];
    if (left && Number(selectionStart) < left.value.length) delete leftInField[name];
  });
  listen("input", (event) => {
    const name = trackedField(event);
    if (!name) return;
    const { value } = event.target as HTMLInputElement;
    const left = leftInField[name];
    if (left && value.startsWith(left.value)) {
      typed[name] = value.slice(left.value.length) || left.typed;
    } else {
      typed[name] = value;
      delete leftInField[name];
    }
  });

  /** What the window has filled in, for as long as nobody types there. */
  const filledInto = (selector: string) => {
    const field = document.querySelector<HTMLInputElement & { filledIn?: string }>(selector);
    return field && !("isTyped" in field) ? field.filledIn : undefined;
  };
  /** Nothing of what somebody typed before the page put a new field there and the stored one was filled in. */
  const typedInto = (name: string, selector: string) =>
    filledInto(selector) === undefined ? (typed[name] ?? "").trim() : "";
  const readLogin = (): PortalCredentials => {
    const isPanLogin =
      panLogin &&
      (document.querySelector<HTMLInputElement>(panLogin.tabSelector)?.checked ||
        valueIn(panLogin.flagSelector) === "true");
    if (isPanLogin)
      return { username: valueIn(panLogin.fieldSelector).toUpperCase(), password: "" };
    const login: PortalCredentials = {};
    for (const [name, selector] of Object.entries(fields))
      login[name] = name in passwordFields ? typedInto(name, selector) : valueIn(selector);
    return login;
  };
  let sentAt = Number.NEGATIVE_INFINITY;
  const sendLogin = () => {
    const login = readLogin();
    for (const [name, selector] of Object.entries(passwordFields)) {
      // What somebody types from here on may be added to it.
      typed[name] = filledInto(selector) ?? typed[name] ?? "";
      wasSent.add(name);
    }
    if (!Object.values(login).some(Boolean)) return;
    // Enter presses the button, too, and some people press it twice.
    const isRepeated = performance.now() - sentAt < 1000;
    sentAt = performance.now();
    portal.send("credentials", login, isRepeated);
    // What stands there already is no answer to this login. The page itself can't see this note.
    // biome-ignore lint/performance/useDomNodeTextContent: what can't be seen doesn't count
    Object.assign(window, { textAtLogin: document.body.innerText });
  };
  listen("click", ({ target }) => {
    if (target instanceof Element && target.closest(triggerSelector)) sendLogin();
  });
  listen("keydown", ({ key, target }) => {
    if (key === "Enter" && target instanceof Element && target.matches(loginFields.join()))
      sendLogin();
  });

  let reportedAt = Number.NEGATIVE_INFINITY;
  const reportInput = (event: Event) => {
    // A page could make up events, and the browser itself "moves" a resting mouse over new content.
    const isReal = event.isTrusted && !(event instanceof MouseEvent && isResting(event));
    const now = performance.now();
    if (!isReal || now - reportedAt < 1000) return;
    reportedAt = now;
    portal.send("input");
  };
  const isResting = ({ type, movementX, movementY }: MouseEvent) =>
    type === "mousemove" && movementX === 0 && movementY === 0;
  for (const name of ["keydown", "mousedown", "click", "mousemove", "wheel", "touchstart"] as const)
    listen(name, reportInput);
  // The stored login must not come in between. The page itself can't see this mark.
  listen("input", ({ isTrusted, target }) => {
    if (isTrusted && target) Object.assign(target, { isTyped: true });
  });

  document.addEventListener(holdingsEvent, (event) => {
    try {
      portal.send("holdings", JSON.parse((event as CustomEvent<string>).detail));
    } catch {} // Not from our hook.
  });
  portal.send("loaded", location.pathname);
}
