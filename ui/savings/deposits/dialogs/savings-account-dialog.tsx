/** Adds, edits and shows a bank account. */
import type { SavingsAccount, SavingsAccountEntry } from "../../../../common/records/deposits";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { InsuranceDetailCurrency } from "../../../shell/records/details";
import { RecordDialog } from "../../../shell/records/record-dialog";
import type { RecordForm } from "../../../shell/records/record-form";
import type { DialogProps } from "../../../shell/records/record-page";
import { linkedMembers, linksTo, parseOptionalNum } from "../../../shell/records/values";
import { savingsAccountService } from "../deposit-services";
import { fdPositiveGainColor } from "../grown-amount";

/**
 * Describes the dialog as data: the fields with their columns and messages, and the functions that
 * load and save. The holders are kept apart from the account's own columns, because they are
 * stored as links to members.
 */
const form: RecordForm<SavingsAccount, "holders", SavingsAccountEntry> = {
  called: "bank account",
  calledShort: "account",
  texts: () => ({
    add: "Add bank account",
    edit: "Edit bank account",
    added: "Bank account added.",
  }),
  start: {
    bank_name: "",
    account_number: "",
    account_type: "savings",
    current_balance: "",
    holders: [],
  },
  fields: [
    [
      {
        kind: "text",
        column: "display_name",
        label: "Display name",
        placeholder: "e.g. SBI salary account",
        required: "Please enter a display name.",
      },
      {
        kind: "text",
        column: "bank_name",
        label: "Bank name",
        placeholder: "e.g. HDFC Bank / SBI",
      },
    ],
    [
      {
        kind: "choice",
        column: "account_type",
        label: "Account type",
        choices: [
          { value: "savings", label: "Savings" },
          { value: "current", label: "Current" },
        ],
      },
      {
        kind: "amount",
        column: "current_balance",
        label: "Current balance",
        placeholder: "125000",
        // The balance is parsed from the form's value before it is shown. Null gives a dash
        // without colour, 0 is shown as an amount but also without colour, and only a balance
        // above zero turns green.
        show: ({ current_balance }) => {
          const balance = parseOptionalNum(current_balance);
          return (
            <InsuranceDetailCurrency sx={fdPositiveGainColor(balance)}>
              {balance === null ? "—" : formatCurrencyShort(balance)}
            </InsuranceDetailCurrency>
          );
        },
      },
    ],
    {
      kind: "identifier",
      column: "account_number",
      label: "Account number",
      placeholder: "e.g. 50100xxxxx1234",
    },
    {
      kind: "members",
      picked: "holders",
      label: "Account holders",
      placeholder: "Select account holders",
      required: "Please select at least one account holder.",
    },
  ],
  load: savingsAccountService.getAccount,
  // Splits a loaded entry into the account's columns and the picked holders. `create` and `update`
  // go the other way, and all three must use the same "holder" role, or saved holders would not be
  // found again when the account is opened.
  read: ({ account, links }) => [account, { holders: linkedMembers(links, "holder") }],
  create: (account, { holders }) =>
    savingsAccountService.createAccount(account, linksTo(holders, "holder")),
  // Sends all holders that are picked at the time of saving, not just those that were changed.
  update: (id, account, { holders }) =>
    savingsAccountService.updateAccount(id, account, linksTo(holders, "holder")),
};

/**
 * The form is built once, outside the component, so each render hands over the same object.
 */
export const AddSavingsAccountModal = (props: DialogProps) => (
  <RecordDialog form={form} {...props} />
);
