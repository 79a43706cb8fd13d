/** A change of the family that ends without an answer has failed, and has no words for it. */
import type { FamilyResult } from "../../../common/records/family";
import { logger } from "../../shell/bridge/logger";

export function orFailure<Answer>(
  change: Promise<Answer>,
  logged: string,
): Promise<Answer | FamilyResult> {
  return change.catch((error) => {
    logger.error(logged, error);
    return { status: "error", message: "" };
  });
}
