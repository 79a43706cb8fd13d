/** Which family account each loan belongs to, and what the household owes: for whoever adds it up. */
import { isLoanActive, normalizeLoanType } from "../../../common/dues/loans";
import { positiveAmount } from "../../../common/money";
import type { LoanBucket, LoanType } from "../../../common/records/loans";
import { now } from "../../platform/now";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { loanStore } from "./loan-kind";

/** A loan belongs to its first borrower. */
export function loanAccounts(): LoanBucket[] {
  const records = loanStore
    .list()
    .map(({ loan, links }) => ({ id: loan.id, profileId: decidingMember(links, "borrower") }));
  return accountBuckets([{ ids: "loanIds", count: "loanCount", records }], { names: "letters" });
}

export interface OwedLoan {
  id: number;
  type: LoanType;
  /** Rupees, more than none. */
  outstanding: number;
}

/** Closed loans and those without an amount are left out. */
export function owedLoans(): OwedLoan[] {
  const moment = now();
  return loanStore.list().flatMap(({ loan }) => {
    const outstanding = positiveAmount(loan.current_outstanding);
    return outstanding !== null && isLoanActive(loan, moment)
      ? { id: loan.id, type: normalizeLoanType(loan.loan_type), outstanding }
      : [];
  });
}
