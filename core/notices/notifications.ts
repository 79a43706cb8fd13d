/**
 * The short list behind the window's notifications menu. It lives in memory only, and every change
 * is told to the window.
 */
import { randomUUID } from "node:crypto";
import { isSameDay, subDays } from "date-fns";
import { BackgroundEvent } from "../../common/events";
import { NotificationPriority, NotificationType } from "../../common/notifications";
import type { NotificationRecord } from "../../common/records/notifications";
import { logger } from "../app/log";
import { now } from "../platform/now";
import type { AppWindow } from "../platform/platform";
import { EventBroadcaster } from "./event-broadcaster";

const MAX_NOTIFICATIONS = 100;
const MAX_AGE_DAYS = 7;

export interface NewNotification {
  type: NotificationType;
  priority?: NotificationPriority;
  title: string;
  message: string;
  source?: string;
  expiresAt?: Date;
  metadata?: NotificationRecord["metadata"];
}

export type NotificationChanges = Partial<Omit<NotificationRecord, "id">>;

export interface NotificationFilter {
  type?: NotificationType;
  source?: string;
  priority?: NotificationPriority;
  read?: boolean;
  minPriority?: NotificationPriority;
  since?: Date;
  until?: Date;
}

export class NotificationService {
  private static instance: NotificationService | null = null;
  /** In order of arrival, the oldest first. */
  private notifications: NotificationRecord[] = [];

  static getInstance(): NotificationService {
    NotificationService.instance ??= new NotificationService();
    return NotificationService.instance;
  }

  setMainWindow(window: AppWindow): void {
    broadcaster().setMainWindow(window);
  }

  clearOnStartup(): void {
    this.notifications = [];
  }

  addNotification(notification: NewNotification): string {
    const added: NotificationRecord = {
      ...notification,
      id: randomUUID(),
      priority: notification.priority ?? NotificationPriority.MEDIUM,
      timestamp: now(),
      read: false,
    };
    this.notifications.push(added);
    this.applyLimits();
    broadcaster().broadcast(BackgroundEvent.NOTIFICATION_ADDED, { ...added });
    return added.id;
  }

  /** Changes that carry a `timestamp` make the notification the newest one. */
  updateNotification(id: string, changes: NotificationChanges): void {
    const found = this.notifications.find((notification) => notification.id === id);
    if (!found) {
      logger.error("NotificationService: Notification not found", id);
      return;
    }
    Object.assign(found, changes);
    if (changes.timestamp) {
      this.notifications = [...this.notifications.filter((other) => other !== found), found];
    }
    broadcaster().broadcast(BackgroundEvent.NOTIFICATION_UPDATED, { ...found });
  }

  markAsRead(id: string): void {
    const found = this.notifications.find((notification) => notification.id === id);
    if (!found || found.read) return;
    found.read = true;
    broadcaster().broadcast(BackgroundEvent.NOTIFICATION_READ, { id });
  }

  clearAllNotifications(): void {
    this.notifications = [];
    broadcaster().broadcast(BackgroundEvent.NOTIFICATIONS_CLEARED, {});
  }

  getNotifications(filter: NotificationFilter = {}): NotificationRecord[] {
    const { type, source, priority, read, minPriority, since, until } = filter;
    return this.notifications
      .filter(
        (notification) =>
          (type === undefined || notification.type === type) &&
          (source === undefined || notification.source === source) &&
          (priority === undefined || notification.priority === priority) &&
          (read === undefined || notification.read === read) &&
          (minPriority === undefined || notification.priority >= minPriority) &&
          (since === undefined || notification.timestamp >= since) &&
          (until === undefined || notification.timestamp <= until),
      )
      .map((notification) => ({ ...notification }));
  }

  /** The newest one of that source. */
  findBySource(source: string): NotificationRecord | null {
    return this.getNotifications({ source }).at(-1) ?? null;
  }

  /** The window isn't told: for a moment at which nobody is signed in any more. */
  removeFrom(sources: string[]): void {
    this.keepOnly(({ source }) => !sources.includes(source ?? ""));
  }

  getUnreadCount(): number {
    return this.notifications.filter((notification) => !notification.read).length;
  }

  removeExpiredNotifications(): number {
    const time = now();
    return this.keepOnly(({ expiresAt }) => !expiresAt || expiresAt >= time);
  }

  cleanupOldNotifications(): number {
    const oldest = subDays(now(), MAX_AGE_DAYS);
    const removed = this.keepOnly(({ timestamp }) => timestamp >= oldest);
    if (removed > 0) logger.info("NotificationService: Removed old notifications", removed);
    return removed;
  }

  /** Makes room by dropping the oldest read ones, or the oldest of all when too few are read. */
  private applyLimits(): void {
    this.removeExpiredNotifications();
    const excess = this.notifications.length - MAX_NOTIFICATIONS;
    if (excess <= 0) return;
    const read = this.notifications.filter((notification) => notification.read);
    const candidates = read.length >= excess ? read : [...this.notifications];
    const dropped = new Set(
      candidates.sort((a, b) => a.timestamp.getTime() - b.timestamp.getTime()).slice(0, excess),
    );
    this.keepOnly((notification) => !dropped.has(notification));
  }

  private keepOnly(keep: (notification: NotificationRecord) => boolean): number {
    const before = this.notifications.length;
    this.notifications = this.notifications.filter(keep);
    return before - this.notifications.length;
  }
}

export type DomainNotifyGate = { action: "add" } | { action: "update" | "skip"; id: string };

export interface DomainNotification {
  source: string;
  title: string;
  message: string;
  type: NotificationType;
  priority?: NotificationPriority;
  metadata?: NotificationRecord["metadata"];
}

type ShortcutArguments = [
  title: string,
  message: string,
  source?: string,
  metadata?: NotificationRecord["metadata"],
];

/** Shortcuts over the one list, and the rule that a domain speaks at most once a day. */
export class NotificationHelper {
  static success(...notification: ShortcutArguments): string {
    return add(NotificationType.SUCCESS, ...notification);
  }

  static info(...notification: ShortcutArguments): string {
    return add(NotificationType.INFO, ...notification);
  }

  static progress(...notification: ShortcutArguments): string {
    return add(NotificationType.IN_PROGRESS, ...notification);
  }

  static warning(...notification: ShortcutArguments): string {
    return add(NotificationType.WARNING, ...notification);
  }

  static error(...notification: ShortcutArguments): string {
    return add(NotificationType.ERROR, ...notification);
  }

  static update(id: string, type: NotificationType, message: string): void {
    NotificationService.getInstance().updateNotification(id, { type, message });
  }

  static evaluateDomainNotifyGate(source: string, time = now()): DomainNotifyGate {
    const latest = NotificationService.getInstance().findBySource(source);
    if (!latest) return { action: "add" };
    return { action: isSameDay(latest.timestamp, time) ? "skip" : "update", id: latest.id };
  }

  static upsertDomainNotification(
    notification: DomainNotification,
    time = now(),
  ): { action: DomainNotifyGate["action"]; id: string } {
    const service = NotificationService.getInstance();
    const gate = NotificationHelper.evaluateDomainNotifyGate(notification.source, time);
    if (gate.action === "add") {
      return { action: "add", id: service.addNotification(notification) };
    }
    if (gate.action === "update") {
      const { source: _, ...changes } = notification;
      service.updateNotification(gate.id, { ...changes, read: false, timestamp: time });
    }
    return gate;
  }
}

function add(type: NotificationType, ...[title, message, source, metadata]: ShortcutArguments) {
  return NotificationService.getInstance().addNotification({
    type,
    title,
    message,
    ...(source === undefined ? {} : { source }),
    ...(metadata === undefined ? {} : { metadata }),
  });
}

function broadcaster(): EventBroadcaster {
  return EventBroadcaster.getInstance();
}
