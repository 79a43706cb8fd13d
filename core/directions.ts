/** What a test can ask of a development start that no user could. */
import type { PortalDataReadyOutcome } from "../common/records/portals";
import { RequestTrouble } from "./app/request-trouble";
import type { RequestRegistry } from "./app/requests";
import { EventBroadcaster, type EventPayloads } from "./notices/event-broadcaster";
import { platform } from "./platform/platform";

export type Directions = ReturnType<typeof directionsFor>;

/** An installed build gets none: the platform doesn't listen there. */
export function followDirections(requests: RequestRegistry): void {
  const directions = directionsFor(requests);
  platform().application.onDirection((name, args) => {
    const follow = directions[name as keyof Directions] as (...args: unknown[]) => unknown;
    return follow(...args);
  });
}

export function directionsFor(requests: RequestRegistry) {
  const trouble = new RequestTrouble();
  requests.trouble = trouble;
  return {
    /** An operation of the pages, without a window. */
    request: (operation: string, ...args: unknown[]) => requests.answer(operation, args, null),
    placeTrouble: (placed: Parameters<RequestTrouble["place"]>[0]) => trouble.place(placed),
    metTrouble: (number: number) => trouble.met(number),
    liftTrouble: (number: number) => trouble.lift(number),
    /** As if a portal's window had just read it. Answers what the main window is told in the end. */
    emitCapture: <Name extends CaptureName>(name: Name, payload: EventPayloads[Name]) =>
      new Promise<PortalDataReadyOutcome>((resolve) => {
        const events = EventBroadcaster.getInstance();
        const end = events.on(OUTCOMES[name], (outcome) => {
          end();
          resolve(outcome);
        });
        events.emitToBackendOnly(name, payload);
      }),
  };
}

const OUTCOMES = {
  "epfo-payload-ready": "epfo-data-ready",
  "cdsl-payload-ready": "cdsl-data-ready",
  "nsdl-payload-ready": "nsdl-data-ready",
} as const;

export type CaptureName = keyof typeof OUTCOMES;
