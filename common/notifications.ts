/** What kinds of notifications there are, and how much each one matters. */
export const NotificationType = {
  SUCCESS: "success",
  INFO: "info",
  WARNING: "warning",
  ERROR: "error",
  IN_PROGRESS: "progress",
} as const;

export type NotificationType = (typeof NotificationType)[keyof typeof NotificationType];

/** Ordered numbers: "at least this important" is a comparison. */
export const NotificationPriority = { LOW: 0, MEDIUM: 1, HIGH: 2, CRITICAL: 3 } as const;

export type NotificationPriority = (typeof NotificationPriority)[keyof typeof NotificationPriority];
