/** The page of bank accounts and deposits, as a table. */
import type {
  DepositsBucket,
  FixedDepositEntry,
  RecurringDepositEntry,
  SavingsAccountEntry,
} from "../../../common/records/deposits";
import { familyAccountOptions } from "../../shell/people/account-options";
import { RecordListPage } from "../../shell/records/record-list-page";
import type { EmptyOffer, Loaded, RecordPage } from "../../shell/records/record-page";
import { FixedDepositCard, RecurringDepositCard, SavingsAccountCard } from "./deposit-cards";
import {
  depositsSummaryService,
  fixedDepositService,
  recurringDepositService,
  savingsAccountService,
} from "./deposit-services";
import { AddFixedDepositModal, AddRecurringDepositModal } from "./dialogs/deposit-dialogs";
import type { BankAccounts } from "./dialogs/institution-field";
import { AddSavingsAccountModal } from "./dialogs/savings-account-dialog";
import { DepositsSummaryTiles } from "./summary-tiles";

export interface DepositRows {
  savings: SavingsAccountEntry;
  fd: FixedDepositEntry;
  rd: RecurringDepositEntry;
}

const EMPTY: Record<string, EmptyOffer<DepositRows>> = {
  all: {
    headline: "No bank accounts or deposits yet",
    description: "Add bank accounts, fixed deposits, and recurring deposits.",
    button: "Add bank account",
    adds: "savings",
  },
  savings: {
    headline: "No bank accounts yet",
    description: "Track bank balances, account numbers, and holders in one place.",
    button: "Add bank account",
    adds: "savings",
  },
  fd: {
    headline: "No fixed deposits yet",
    description: "Track FD principal, maturity dates, and link to your bank accounts.",
    button: "Add fixed deposit",
    adds: "fd",
  },
  rd: {
    headline: "No recurring deposits yet",
    description: "Track monthly installments, tenure, and maturity for your RDs.",
    button: "Add recurring deposit",
    adds: "rd",
  },
};

const page: RecordPage<DepositRows, DepositsBucket> = {
  title: "Bank & Deposits",
  subtitle: "Bank accounts, fixed deposits, and recurring deposits.",
  outside: "Bank & Deposits are available in the desktop app.",
  failure: "Something went wrong loading bank accounts and deposits.",
  accounts: depositsSummaryService.getAccountsSummary,
  accountOptions: (accounts) => familyAccountOptions("deposits", accounts),
  lists: {
    savings: {
      load: savingsAccountService.listAccounts,
      entries: "accounts",
      unloaded: "Unable to load bank accounts.",
      record: ({ account }) => account,
      documentsOf: "savings_accounts",
      idsOf: ({ savingsAccountIds }) => savingsAccountIds,
      remove: savingsAccountService.deleteAccount,
      Card: SavingsAccountCard,
      dialog: (props) => <AddSavingsAccountModal {...props} />,
    },
    fd: {
      load: fixedDepositService.listDeposits,
      entries: "deposits",
      unloaded: "Unable to load fixed deposits.",
      record: ({ deposit }) => deposit,
      documentsOf: "fixed_deposits",
      idsOf: ({ fdIds }) => fdIds,
      remove: fixedDepositService.deleteDeposit,
      Card: FixedDepositCard,
      dialog: (props, lists) => (
        <AddFixedDepositModal {...props} savingsAccounts={bankAccounts(lists)} />
      ),
    },
    rd: {
      load: recurringDepositService.listDeposits,
      entries: "deposits",
      unloaded: "Unable to load recurring deposits.",
      record: ({ deposit }) => deposit,
      documentsOf: "recurring_deposits",
      idsOf: ({ rdIds }) => rdIds,
      remove: recurringDepositService.deleteDeposit,
      Card: RecurringDepositCard,
      dialog: (props, lists) => (
        <AddRecurringDepositModal {...props} savingsAccounts={bankAccounts(lists)} />
      ),
    },
  },
  add: [
    { label: "Bank account", icon: "wallet", list: "savings" },
    { label: "Fixed deposit", icon: "banknote", list: "fd" },
    { label: "Recurring deposit", icon: "calendar", list: "rd" },
  ],
  chipsLabel: "Deposits category",
  chips: [
    { id: "all", label: "All", covers: () => true },
    { id: "savings", label: "Bank accounts", covers: ({ list }) => list === "savings" },
    { id: "fd", label: "Fixed deposits", covers: ({ list }) => list === "fd" },
    { id: "rd", label: "Recurring deposits", covers: ({ list }) => list === "rd" },
  ],
  emptyState: (chip, isAnythingThere) => EMPTY[isAnythingThere ? chip : "all"],
  filtered: {
    headline: "No deposits match your filter",
    noAccount: "Please select at least one family account to view bank accounts and deposits.",
  },
  Summary: DepositsSummaryTiles,
};

/** A list that couldn't be read has its place already. */
function bankAccounts(lists: Loaded<DepositRows>): BankAccounts {
  return lists.savings ?? ("savings" in lists ? null : undefined);
}

export const DepositsPage = () => <RecordListPage page={page} />;
