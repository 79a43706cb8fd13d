/** One entry of the notifications menu. */
export interface NotificationRecord {
  id: string;
  type: "success" | "info" | "warning" | "error" | "progress";
  /** From 0, low, to 3, critical. */
  priority: 0 | 1 | 2 | 3;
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
