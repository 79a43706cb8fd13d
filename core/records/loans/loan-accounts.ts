/** Which family account each loan belongs to, and what the household owes: for whoever adds it up. */
import { isLoanActive, normalizeLoanType } from "../../../common/dues/loans";
import { positiveAmount } from "../../../common/money";
import type { LoanBucket, LoanEntry, LoanType } from "../../../common/records/loans";
import { now } from "../../platform/now";
import { accountBuckets, decidingMember } from "../family/account-buckets";
import { loanStore } from "./loan-kind";

export const loanAccounts = () => accountsOf(loanStore.list());

/** A loan belongs to its first borrower. */
function accountsOf(loans: readonly LoanEntry[]): LoanBucket[] {
  const records = loans.map(({ loan, links }) => ({
    id: loan.id,
    profileId: decidingMember(links, "borrower"),
  }));
  return accountBuckets([{ ids: "loanIds", count: "loanCount", records }], { names: "letters" });
}

export interface OwedLoan {
  id: number;
  type: LoanType;
  /** Rupees, more than none. */
  outstanding: number;
}

/** Closed loans and those without an amount owe nothing; they belong to somebody all the same. */
export function owedLoans(): { accounts: LoanBucket[]; owed: OwedLoan[] } {
  const loans = loanStore.list();
  const moment = now();
  const owed = loans.flatMap(({ loan }) => {
    const outstanding = positiveAmount(loan.current_outstanding);
    return outstanding !== null && isLoanActive(loan, moment)
      ? { id: loan.id, type: normalizeLoanType(loan.loan_type), outstanding }
      : [];
  });
  return { accounts: accountsOf(loans), owed };
}
