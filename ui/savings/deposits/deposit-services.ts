/** Bank accounts and both kinds of deposits. */
import { buildFacade, failure, unavailable } from "../../shell/bridge/facade";

export const savingsAccountService = buildFacade(
  "SavingsAccountService",
  (api) => api.deposits?.savings,
  {
    listAccounts: { fails: failure("Failed to load bank accounts."), outside: unavailable },
    getAccount: { fails: failure("Failed to load bank account."), outside: unavailable },
    createAccount: { fails: failure("Failed to create bank account."), outside: unavailable },
    updateAccount: { fails: failure("Failed to update bank account."), outside: unavailable },
    deleteAccount: { fails: failure("Failed to delete bank account."), outside: unavailable },
  },
);

const depositSubstitutes = (kind: string) => ({
  listDeposits: { fails: failure(`Failed to load ${kind}s.`), outside: unavailable },
  getDeposit: { fails: failure(`Failed to load ${kind}.`), outside: unavailable },
  createDeposit: { fails: failure(`Failed to create ${kind}.`), outside: unavailable },
  updateDeposit: { fails: failure(`Failed to update ${kind}.`), outside: unavailable },
  deleteDeposit: { fails: failure(`Failed to delete ${kind}.`), outside: unavailable },
});

export const fixedDepositService = buildFacade(
  "FixedDepositService",
  (api) => api.deposits?.fixedDeposits,
  depositSubstitutes("fixed deposit"),
);

export const recurringDepositService = buildFacade(
  "RecurringDepositService",
  (api) => api.deposits?.recurringDeposits,
  depositSubstitutes("recurring deposit"),
);

export const depositsSummaryService = buildFacade(
  "DepositsSummaryService",
  (api) => api.deposits?.summary,
  { getAccountsSummary: { fails: () => [], outside: [] } },
);
