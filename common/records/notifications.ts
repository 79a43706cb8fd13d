/** One entry of the notifications menu. */
import type { NotificationPriority, NotificationType } from "../notifications";
import type { CommandResult } from "./results";

export interface NotificationRecord {
  id: string;
  type: NotificationType;
  priority: NotificationPriority;
  title: string;
  message: string;
  /** The subject it stands for, such as "nav-update"; one subject has one notification. */
  source?: string;
  timestamp: Date;
  read: boolean;
  expiresAt?: Date;
  /** `href` is the page that the menu opens for it. */
  metadata?: { href?: string };
}

export interface NotificationRequests {
  /** Oldest first. */
  getNotifications(): NotificationRecord[];
  markNotificationRead(id: string): CommandResult;
  clearNotifications(): CommandResult;
  /** Opens a web or mail link with the program that the system has for it. */
  openExternal(url: string): CommandResult;
}
