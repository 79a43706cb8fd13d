/*
 * Wraps the loan calls of the bridge in one facade: calls on loans have their own failure message,
 * while the accounts summary falls back to an empty list, both on failure and outside.
 */
import { buildFacade, failure, unavailable } from "../../shell/bridge/facade";

export const loanService = buildFacade("LoanService", (api) => api.liabilities?.loans, {
  listLoans: { fails: failure("Failed to load loans."), outside: unavailable },
  getLoan: { fails: failure("Failed to load loan."), outside: unavailable },
  createLoan: { fails: failure("Failed to create loan."), outside: unavailable },
  updateLoan: { fails: failure("Failed to update loan."), outside: unavailable },
  deleteLoan: { fails: failure("Failed to delete loan."), outside: unavailable },
  getAccountsSummary: { fails: () => [], outside: [] },
});
