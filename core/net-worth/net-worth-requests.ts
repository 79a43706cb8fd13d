/** What the window asks about all that the household owns and owes. */
import { logger } from "../app/log";
import type { Feature } from "../app/requests";
import { DatabaseService, VAULT_CLOSED } from "../store/database";
import { buildNetWorthSnapshot } from "./snapshot";

export const netWorth: Feature = {
  requests: {
    netWorth: {
      getSnapshot(accounts) {
        if (!DatabaseService.getInstance().isOpen())
          return { success: false, message: VAULT_CLOSED };
        try {
          return { success: true, data: buildNetWorthSnapshot(accounts) };
        } catch (error) {
          logger.error("Failed to build net worth snapshot:", error);
          const message = "An unexpected error occurred while loading net worth.";
          return { success: false, message };
        }
      },
    },
  },
};
