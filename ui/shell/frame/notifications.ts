/** The window's copy of the core's notifications, and how each push changes it. */
import type { NotificationRecord } from "../../../common/records/notifications";

export type Notifications = readonly NotificationRecord[];

export function withAdded(list: Notifications, added: NotificationRecord): Notifications {
  return list.some(({ id }) => id === added.id) ? list : [...list, added];
}

/** With a new time it moves to the end, where the newest are; otherwise it keeps its place. */
export function withUpdated(list: Notifications, updated: NotificationRecord): Notifications {
  const old = list.find(({ id }) => id === updated.id);
  const keepsPlace = old && old.timestamp.getTime() === updated.timestamp.getTime();
  if (keepsPlace) return list.map((record) => (record === old ? updated : record));
  return [...list.filter((record) => record !== old), updated];
}

export function withRead(list: Notifications, id: string): Notifications {
  return list.map((record) => (record.id === id ? { ...record, read: true } : record));
}

export function countUnread(list: Notifications): number {
  return list.filter(({ read }) => !read).length;
}

/** The page it points to, if any. */
export function getNotificationHref({ metadata }: NotificationRecord): string | null {
  return typeof metadata?.href === "string" ? metadata.href : null;
}
