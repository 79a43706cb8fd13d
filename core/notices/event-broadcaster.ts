/**
 * Announces what happens in the background, first to the core's own subscribers and then to the
 * main window. Nothing is kept: who isn't there misses the event.
 */
import type { BroadcastPayloads, PushPayloads } from "../../common/bridge/pushes";
import { logger } from "../app/log";
import { pushTo } from "../app/pushes";
import { isVaultHidden } from "../app/requests";
import type { AppWindow } from "../platform/platform";
import type { CdslCapturePayload, EpfoScrapePayload, NsdlCapturePayload } from "./captures";

/** The captured portal data carries logins; these events stay inside the core. */
interface CoreOnlyPayloads {
  "epfo-payload-ready": EpfoScrapePayload;
  "cdsl-payload-ready": CdslCapturePayload;
  "nsdl-payload-ready": NsdlCapturePayload;
}

export type EventPayloads = BroadcastPayloads & CoreOnlyPayloads;
type EventName = keyof EventPayloads;
type Handler<Name extends EventName> = (payload: EventPayloads[Name]) => void;

export class EventBroadcaster {
  private static instance: EventBroadcaster | null = null;

  private mainWindow: AppWindow | null = null;
  private readonly backendSubscribers = new Map<EventName, Set<Handler<never>>>();

  static getInstance(): EventBroadcaster {
    EventBroadcaster.instance ??= new EventBroadcaster();
    return EventBroadcaster.instance;
  }

  setMainWindow(window: AppWindow | null): void {
    this.mainWindow = window;
  }

  /** The window last set; it may have been closed since. */
  getMainWindow(): AppWindow | null {
    return this.mainWindow;
  }

  isReady(): boolean {
    return this.mainWindow !== null && !this.mainWindow.isDestroyed();
  }

  on<Name extends EventName>(type: Name, handler: Handler<Name>): () => void {
    const handlers = this.backendSubscribers.get(type) ?? new Set();
    this.backendSubscribers.set(type, handlers.add(handler));
    return () => this.off(type, handler);
  }

  off<Name extends EventName>(type: Name, handler: Handler<Name>): void {
    this.backendSubscribers.get(type)?.delete(handler);
  }

  broadcast<Name extends keyof BroadcastPayloads>(
    type: Name,
    payload: BroadcastPayloads[Name],
  ): void {
    this.emitToBackendOnly(type, payload as EventPayloads[Name]);
    // All others can tell of the vault.
    if (isVaultHidden() && !type.startsWith("update-")) return;
    try {
      if (pushTo(this.mainWindow, type, payload as PushPayloads[Name])) return;
      logger.warn(
        "EventBroadcaster: Cannot broadcast to renderer - main window not available",
        type,
      );
    } catch (error) {
      logger.error("EventBroadcaster: Failed to broadcast to renderer", type, error);
    }
  }

  emitToBackendOnly<Name extends EventName>(type: Name, payload: EventPayloads[Name]): void {
    // A set in iteration takes up changes, so a handler removed meanwhile is no longer called.
    for (const handler of this.backendSubscribers.get(type) ?? []) {
      try {
        (handler as Handler<Name>)(payload);
      } catch (error) {
        logger.error(`EventBroadcaster: Backend subscriber error for ${type}`, error);
      }
    }
  }
}
