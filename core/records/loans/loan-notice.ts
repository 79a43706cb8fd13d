/** Which instalments have to be paid in the coming days. */
import { countEmiDueWithinDays, LOAN_EMI_DUE_SOON_DAYS } from "../../../common/dues/loans";
import { counted } from "../../../common/text";
import type { AttentionNotice } from "../../notices/daily-updates";
import { now } from "../../platform/now";
import { loanStore } from "./loan-kind";

/**
 * The same constant limits the count and is named in the message, so the two can't drift apart.
 */
export function liabilitiesNotice(): AttentionNotice | null {
  const count = countEmiDueWithinDays(
    loanStore.list().map(({ loan }) => loan),
    LOAN_EMI_DUE_SOON_DAYS,
    now(),
  );
  // Null stands for no notice at all, rather than one about 0 loans.
  if (count === 0) return null;
  const message = `${counted(count, "loan")} with EMI due within ${LOAN_EMI_DUE_SOON_DAYS} days`;
  return { title: "EMI due soon", message };
}
