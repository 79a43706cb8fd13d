/** Messages to the people behind Zelvanti. */
import { SUPPORT_UNREACHABLE } from "../../common/records/support";
import { logger } from "../app/log";
import type { Feature, RequestHandlers } from "../app/requests";
import { submitContact } from "./support-service";

const requests: RequestHandlers<"support"> = {
  async submitContact(request) {
    try {
      return await submitContact(request);
    } catch (error) {
      logger.error("SupportService: the message can't be read", error);
      return { success: false, error: SUPPORT_UNREACHABLE };
    }
  },
};

export const support: Feature = { requests: { support: requests } };
