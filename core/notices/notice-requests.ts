/** What the window asks about notifications. */
import { logger } from "../app/log";
import { messageOf } from "../app/refusal";
import type { Feature } from "../app/requests";
import { DatabaseService } from "../store/database";
import { NotificationService } from "./notifications";

export const notices: Feature = {
  requests: {
    background: {
      getNotifications() {
        // They tell of the last session until the next one.
        if (!DatabaseService.getInstance().isOpen()) return [];
        try {
          return NotificationService.getInstance().getNotifications();
        } catch (error) {
          logger.error("Error getting notifications:", error);
          return [];
        }
      },
      markNotificationRead(id) {
        try {
          NotificationService.getInstance().markAsRead(id);
          return { success: true };
        } catch (error) {
          logger.error("Error marking notification as read:", error);
          return { success: false, error: messageOf(error, "Unknown error") };
        }
      },
      clearNotifications() {
        try {
          NotificationService.getInstance().clearAllNotifications();
          return { success: true };
        } catch (error) {
          logger.error("Error clearing notifications:", error);
          return { success: false, error: messageOf(error, "Unknown error") };
        }
      },
    },
  },
};
